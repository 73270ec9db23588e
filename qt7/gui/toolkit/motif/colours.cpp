#include "qt7/gui/toolkit/motif/colours.h"

#include <X11/IntrinsicP.h>
#include <X11/cursorfont.h>
#include <Xm/XmAll.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colour_file.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/plot_colours.h"

namespace qt7 {
namespace {

constexpr std::array<unsigned, kWindowCursors> kCursorGlyphs = {XC_hand2, XC_watch, XC_xterm,
                                                                XC_left_ptr};
constexpr int kColorFileItem = 96;
constexpr const char* kUsualColorFile = "colors.QT7";
constexpr std::size_t kMostRegistered = 400;

struct Remembered {
  std::string color_class, icon;
  int lock = 0, foreground = 0, background = 0;
};

// Fonts and colours that an interface file gave a widget by number; below 0: not given.
struct Registered {
  Widget widget;
  int font = -1, foreground = -1, background = -1, picture = -1;
};

struct Resources {
  std::array<Cursor, kWindowCursors> cursors = {};
  std::array<Pixel, kPaletteColors> palette = {};
  ColorFile file{[](std::string_view name) { return static_cast<long>(GetPlotColorPixel(name)); }};
  std::map<Widget, Remembered> remembered;
  std::vector<Registered> registered;
  int passes = 0;
};

Resources& resources() {
  static Resources all;
  return all;
}

// The pictures that interface files give by number, from 100 on.
constexpr int kFirstPicture = 100;
// Users replace this picture with their own, so it is the one that goes missing.
constexpr std::string_view kLogo = "LOGO.ICN", kLogoStandIn = "QT7";
constexpr const char* kPictures[] = {"LOGO.ICN",
                                     "C_MODE.ICN",
                                     "HELP.ICN",
                                     "BLOCKMOVER_INSERT.ICN",
                                     "OK.ICN",
                                     "ESC.ICN",
                                     "CTB.ICN",
                                     "EO.ICN",
                                     "EB.ICN",
                                     "SM_PAUSE.ICN",
                                     "AUTOOFF.ICN",
                                     "ARGS.ICN",
                                     "MEAS_CLEAR.ICN",
                                     "EXEC_NO.ICN",
                                     "MEAS_HIT.ICN",
                                     "EXEC_YES.ICN",
                                     "R_FILES.ICN",
                                     "R_COUNTERS.ICN",
                                     "R_TEXT.ICN",
                                     "R_TOL.ICN",
                                     "REPEAT.ICN",
                                     "RESTART.ICN",
                                     "J2L.ICN",
                                     "J2B.ICN",
                                     "E2L.ICN",
                                     "E2B.ICN",
                                     "CNT_LEARN.ICN",
                                     "RETRY.ICN",
                                     "SM_STATUS.ICN",
                                     "VIEWBLOCK.ICN",
                                     "HISTORY.ICN",
                                     "RESET.ICN",
                                     "SEARCH.ICN",
                                     "BLOCKMOVER_HOME.ICN",
                                     "BLOCKMOVER_PGUP.ICN",
                                     "BLOCKMOVER_PGDOWN.ICN",
                                     "BLOCKMOVER_END.ICN",
                                     "BLOCKMOVER_SAVE.ICN",
                                     "BLOCKMOVER_YANK.ICN",
                                     "BLOCKMOVER_CUT.ICN",
                                     "BLOCKMOVER_PASTE.ICN",
                                     "UPDOWN.ICN"};

class Values {
 public:
  void add(const char* name, XtArgVal value) {
    args_.emplace_back();
    XtSetArg(args_.back(), const_cast<char*>(name), value);
  }
  void apply(Widget widget) {
    if (!args_.empty()) XtSetValues(widget, args_.data(), static_cast<Cardinal>(args_.size()));
  }

 private:
  std::vector<Arg> args_;
};

struct Colors {
  Pixel foreground, background;
  const ClassColors* own = nullptr;
};

Colors colors_of(std::string_view color_class, int foreground, int background) {
  Colors colors{palette_color(foreground), palette_color(background)};
  colors.own = resources().file.of_class(color_class);
  if (colors.own && colors.own->foreground != kNotSet) colors.foreground = colors.own->foreground;
  if (colors.own && colors.own->background != kNotSet) colors.background = colors.own->background;
  return colors;
}

// Shadows follow the background; the colour file can set others.
void add_shadows(Values& values, Widget widget, const Colors& colors) {
  if (!XmIsPrimitive(widget) && !XmIsManager(widget)) return;
  Pixel foreground, top, bottom, select;
  XmGetColors(XtScreen(widget), toolkit().colormap, colors.background, &foreground, &top, &bottom,
              &select);
  if (colors.own && colors.own->top_shadow != kNotSet) top = colors.own->top_shadow;
  if (colors.own && colors.own->bottom_shadow != kNotSet) bottom = colors.own->bottom_shadow;
  values.add(XmNtopShadowColor, top);
  values.add(XmNbottomShadowColor, bottom);
  values.add(XmNhighlightColor, colors_of("FocusRing", kBlack, kBlack).foreground);
  if (colors.own && colors.own->shadow_thickness >= 0)
    values.add(XmNshadowThickness, colors.own->shadow_thickness);
}

void add_colors(Values& values, Widget widget, const Colors& colors) {
  values.add(XmNforeground, colors.foreground);
  values.add(XmNbackground, colors.background);
  if (XmIsPushButton(widget)) values.add(XmNfillOnArm, False);
  add_shadows(values, widget, colors);
}

void forget(Widget widget, XtPointer, XtPointer) {
  resources().remembered.erase(widget);
  std::erase_if(resources().registered,
                [widget](const Registered& r) { return r.widget == widget; });
}

void remember(Widget widget, int memory, Remembered what) {
  if (memory == kForgetLabel) return;
  if (!resources().remembered.contains(widget))
    XtAddCallback(widget, XmNdestroyCallback, forget, nullptr);
  resources().remembered[widget] = std::move(what);
}

void show_picture(Widget widget, const Remembered& what) {
  const bool swapped = what.color_class.starts_with('-');
  Colors colors = colors_of(what.color_class.substr(swapped), what.foreground, what.background);
  if (swapped) std::swap(colors.foreground, colors.background);
  const std::string icon = colors.own && !colors.own->icon.empty() ? colors.own->icon : what.icon;
  const bool usable = widget->core.sensitive;
  const Colors shown = usable ? colors : colors_of("Unusable", kDimGray, kGray);
  Values values;
  add_colors(values, widget, shown);
  // The toolkit writes the caption of what can't be used in its shadows' colours, and dots a
  // picture that serves for both states.
  if (!usable) {
    values.add(XmNtopShadowColor, shown.background);
    values.add(XmNbottomShadowColor, shown.foreground);
  }
  const auto picture_in = [&](const Colors& pair) {
    return CachCodePixmapFGBGpixel(icon, what.lock, pair.foreground, pair.background);
  };
  if (const Pixmap picture = picture_in(colors)) {
    if (!has_caption(widget)) values.add(XmNlabelType, XmPIXMAP);
    values.add(XmNlabelPixmap, picture);
    values.add(XmNlabelInsensitivePixmap, picture_in(shown));
  } else if (what.icon == kLogo) {
    values.add(XmNlabelType, XmSTRING);
    LabelSetString(widget, kLogoStandIn);
  }
  values.apply(widget);
}

std::optional<std::string> tried_file;

std::string read_color_file(std::string& name) {
  const char* configured = tried_file ? tried_file->c_str() : TextConf(kColorFileItem);
  for (const std::string& candidate :
       {std::string(configured ? configured : ""), std::string(kUsualColorFile)}) {
    if (candidate.empty()) continue;
    name = candidate;
    std::string text;
    for (const char* folder : {"/u/qt7/usr_data/misc/", "/u/qt7/def_data/misc/"})
      if (read_file(folder + candidate, text) == 0) return text;
  }
  return {};
}

void resolve(const Registered& entry) {
  Widget widget = entry.widget;
  const bool is_label = XmIsLabel(widget);
  lprintf(trace::kLevel, "%s: %3d wid= %ld; name= %s; class= %s\n", "UID_resolve",
          static_cast<int>(&entry - resources().registered.data()), reinterpret_cast<long>(widget),
          XtName(widget), XtClass(widget)->core_class.class_name);
  lprintf(trace::kLevel, " IsLabel= %d IsRow= %d IsForm= %d IsText= %d IsArrow= %d IsBull= %d\n",
          is_label, XmIsRowColumn(widget), XmIsForm(widget), XmIsText(widget),
          XmIsArrowButton(widget), XmIsBulletinBoard(widget));
  Values values;
  set_font(widget, entry.font);
  const ClassColors* own = resources().file.of_class(XtName(widget));
  if (own || entry.foreground >= 0 || entry.background >= 0) {
    Pixel foreground, background;
    XtVaGetValues(widget, XmNforeground, &foreground, XmNbackground, &background, nullptr);
    Colors colors{entry.foreground >= 0 ? palette_color(entry.foreground) : foreground,
                  entry.background >= 0 ? palette_color(entry.background) : background, own};
    if (own && own->foreground != kNotSet) colors.foreground = own->foreground;
    if (own && own->background != kNotSet) colors.background = own->background;
    add_colors(values, widget, colors);
    unsigned char type = XmSTRING;
    if (is_label) XtVaGetValues(widget, XmNlabelType, &type, nullptr);
    std::string icon = own ? own->icon : std::string();
    if (icon.empty() && entry.picture >= kFirstPicture &&
        entry.picture < kFirstPicture + static_cast<int>(std::size(kPictures)))
      icon = kPictures[entry.picture - kFirstPicture];
    if (type != XmSTRING && !icon.empty())
      if (const Pixmap picture =
              CachCodePixmapFGBGpixel(icon, kIconStandard, colors.foreground, colors.background))
        values.add(XmNlabelPixmap, picture);
  }
  values.apply(widget);
}

}  // namespace

int ResourceCreate() {
  ResourcePaletteCreate();
  return ResourceCursorCreate();
}

int ResourceCursorCreate() {
  for (int i = 0; i < kWindowCursors; ++i)
    resources().cursors[i] = XCreateFontCursor(toolkit().display, kCursorGlyphs[i]);
  return 0;
}

int ResourcePaletteCreate() {
  CachCodePixmapUnlock(kIconStandard);
  InitSwitchDb();
  InitPlotColorMap();
  Resources& all = resources();
  std::string name;
  const std::string text = read_color_file(name);
  all.file.read(name, text);
  for (int i = 0; i < kPaletteColors; ++i)
    all.palette[i] = GetPlotColorPixelQT7(all.file.standard[i].name);
  for (char letter = 'A'; letter <= 'Z'; ++letter) {
    const LetterColors& read = all.file.letters[letter - 'A'];
    CodeColors& code = code_colors(letter);
    code.foreground = read.foreground != kNotSet ? read.foreground : palette_color(kWhite);
    code.background = read.background != kNotSet ? read.background : palette_color(kBlue);
    code.top_shadow = read.top_shadow;
    code.bottom_shadow = read.bottom_shadow;
    std::copy(read.shadow_thickness.begin(), read.shadow_thickness.end(), code.shadow_thickness);
  }
  if (toolkit().mainwin) {
    // A program may have given its window a class of its own.
    const auto given = all.remembered.find(toolkit().mainwin);
    const std::string own = given == all.remembered.end() ? "" : given->second.color_class;
    SetLabelFGBG(toolkit().mainwin, own.empty() ? "MainWindow" : own, kAddLabel, kWhite, kGray);
    XtManageChild(toolkit().mainwin);
  }
  return 0;
}

unsigned long window_cursor(WindowCursor cursor) { return resources().cursors[cursor]; }

Pixel palette_color(int index) {
  return resources().palette[index < 0 || index >= kPaletteColors ? 0 : index];
}

Pixel GetPlotColorPixelQT7(std::string_view standard_name) {
  for (const StandardColor& color : resources().file.standard)
    if (color.name == standard_name) return GetPlotColorPixel(color.plot_color);
  return GetPlotColorPixel("ORANGE");
}

Pixel AllocNameColor(const char* x_color) {
  XColor color, exact;
  return XAllocNamedColor(toolkit().display, toolkit().colormap, x_color, &color, &exact)
             ? color.pixel
             : palette_color(kBlack);
}

long GetPixelFGBG(char kind, std::string_view color_word, int which) {
  return resources().file.value(kind, color_word, which);
}

void SetLabelFGBG(Widget widget, std::string_view color_class, int memory, int foreground,
                  int background) {
  if (!widget) return;
  remember(widget, memory, {std::string(color_class), "", 0, foreground, background});
  const Colors colors = colors_of(color_class, foreground, background);
  Values values;
  if (color_class.starts_with("SB")) {
    values.add(XmNbackground, colors.foreground);
    values.add(XmNtroughColor, colors.background);
    Colors slider = colors;
    slider.background = colors.foreground;
    add_shadows(values, widget, slider);
  } else {
    add_colors(values, widget, colors);
  }
  values.apply(widget);
}

void SetPixmapFGBG(Widget widget, std::string_view color_class, std::string_view icon_file,
                   int lock, int foreground, int background) {
  if (!widget) return;
  const Remembered picture{std::string(color_class), std::string(icon_file), lock, foreground,
                           background};
  if (lock == kIconStandard || lock == kIconButton) remember(widget, kReplaceLabel, picture);
  show_picture(widget, picture);
}

void set_usable(Widget widget, bool on) {
  if (!widget || on == static_cast<bool>(widget->core.sensitive)) return;
  XtSetSensitive(widget, on);
  const auto found = resources().remembered.find(widget);
  if (found != resources().remembered.end() && !found->second.icon.empty())
    show_picture(widget, found->second);
}

void UID_create(Widget widget, void* record, void*) {
  // A text, because the interface library reads beyond the end of number tables.
  int kind = 0;
  Registered given{widget}, entry{widget};
  std::sscanf(static_cast<const char*>(record), "%d %d %d %d %d", &kind, &given.font,
              &given.foreground, &given.background, &given.picture);
  // A font alone needs no place in the table, and the widget's first size follows from it.
  if (kind == 1 && !resources().file.of_class(XtName(widget))) return set_font(widget, given.font);
  if (resources().registered.size() >= kMostRegistered) {
    std::printf("%s: Unable to save widget information: %s\n", "UID_create", XtName(widget));
    return;
  }
  entry.font = given.font;
  if (kind >= 2 && kind <= 4) entry.foreground = given.foreground;
  if (kind == 3 || kind == 4) entry.background = given.background;
  if (kind == 4) entry.picture = given.picture;
  resources().registered.push_back(entry);
  XtAddCallback(widget, XmNdestroyCallback, forget, nullptr);
}

void UID_resolve() {
  lprintf(trace::kLevel, "%s(%d): Check fonts, fg, bg: UIDWidgetCt = %d\n", "UID_resolve",
          ++resources().passes, static_cast<int>(resources().registered.size()));
  for (const Registered& entry : resources().registered) resolve(entry);
}

void UpdateQT7Colors() {
  const std::map<Widget, Remembered> all = resources().remembered;
  for (const auto& [widget, what] : all)
    if (what.icon.empty())
      SetLabelFGBG(widget, what.color_class, kForgetLabel, what.foreground, what.background);
    else
      SetPixmapFGBG(widget, what.color_class, what.icon, what.lock, what.foreground,
                    what.background);
}

void use_colour_file(std::string_view name) {
  tried_file = name;
  ResourcePaletteCreate();
  UpdateQT7Colors();
}

}  // namespace qt7
