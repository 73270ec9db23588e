#include "qt7/gui/toolkit/motif/interface_files.h"

#include <Mrm/MrmPublic.h>
#include <Xm/Protocols.h>
#include <Xm/VirtKeys.h>
#include <Xm/XmAll.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include <cmath>
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/fonts_locale.h"
#include "qt7/foundation/wait/wait_rest.h"
#include "qt7/gui/toolkit/motif/fonts.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/smooth_picture.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {
namespace {

// For the parts that no class colours: dialogs that the toolkit builds itself.
constexpr const char* kFallbacks[] = {
    "*background: WhiteSmoke",
    "*foreground: Black",
    "*shadowThickness: 1",
    "*highlightThickness: 1",
    "*XmForm.shadowThickness: 0",
    "*multiClickTime: 400",
    "*toolTipEnable: True",
    "*toolTipPostDelay: 500",
    "*toolTipPostDuration: 0",
    "*TipShell*background: LemonChiffon",
    "*TipLabel.marginWidth: 6",
    "*TipLabel.marginHeight: 4",
    "*XmText.translations: #override Ctrl<Key>a: select-all()",
    "*XmTextField.translations: #override Ctrl<Key>a: select-all()",
    "*windowRole: QT7",  // see is_of_the_system
    nullptr};
constexpr int kScrollBarWidth = 16;

MrmHierarchy hierarchy = nullptr;

long number(const void* pointer) { return reinterpret_cast<long>(pointer); }

int open_files(std::span<const std::string> files, std::span<const InterfaceCallback> callbacks) {
  std::vector<std::string> on_disk;
  for (const std::string& file : files) on_disk.push_back(real_path(file));
  std::vector<char*> names;
  for (std::string& name : on_disk) names.push_back(name.data());
  if (MrmOpenHierarchyPerDisplay(toolkit().display, static_cast<MrmCount>(names.size()),
                                 names.data(), nullptr, &hierarchy) != MrmSUCCESS)
    return kErrInterface;
  std::vector<MRMRegisterArg> routines;
  for (const InterfaceCallback& callback : callbacks)
    routines.push_back(
        {const_cast<char*>(callback.name), reinterpret_cast<XtPointer>(callback.routine)});
  return MrmRegisterNames(routines.data(), static_cast<MrmCount>(routines.size())) == MrmSUCCESS
             ? kOk
             : kErrInterface;
}

// Motif scales the sizes in the files: they are fetched as hundredths of its font unit, which is
// set to a hundred times the scale factor. Afterwards the widgets count in pixels again.
void count_in_pixels(Widget widget) {
  XtVaSetValues(widget, XmNunitType, XmPIXELS, nullptr);
  if (XmIsScrollBar(widget)) {
    unsigned char orientation = XmVERTICAL;
    XtVaGetValues(widget, XmNorientation, &orientation, nullptr);
    XtVaSetValues(widget, orientation == XmVERTICAL ? XmNwidth : XmNheight, scaled(kScrollBarWidth),
                  nullptr);
  }
  for (Widget child : p_GetChildren(widget)) count_in_pixels(child);
}

int fetch_scaled(Widget parent, const char* name, Widget& fetched, MrmType& type) {
  const int unit = static_cast<int>(std::lround(100 * scale_factor()));
  XtVaSetValues(XmGetXmScreen(XtScreen(toolkit().toplevel)), XmNhorizontalFontUnit, unit,
                XmNverticalFontUnit, unit, nullptr);
  Arg units;
  XtSetArg(units, XmNunitType, unit == 100 ? XmPIXELS : Xm100TH_FONT_UNITS);
  const Cardinal result = MrmFetchWidgetOverride(hierarchy, const_cast<char*>(name), parent,
                                                 nullptr, &units, 1, &fetched, &type);
  if (result == MrmSUCCESS) count_in_pixels(fetched);
  return static_cast<int>(result);
}

// For the editor that /u/qt7/shell/dovi opens: a terminal that fills the screen, in our type.
void tell_terminals_the_size() {
  constexpr int kHeight = 14, kMargin = 8;
  constexpr double kLetterWidth = 0.603, kLineHeight = 1.2;
  const int height = scaled(kHeight);
  const auto fitting = [height](int room, double share) {
    return std::to_string((room - kMargin) / std::lround(height * share));
  };
  const std::string size =
      fitting(usable_width(), kLetterWidth) + "x" + fitting(usable_height(), kLineHeight);
  setenv("QT7_TERMINAL_SIZE", size.c_str(), 1);
  setenv("QT7_TERMINAL_FONT_HEIGHT", std::to_string(height).c_str(), 1);
}

// A letter that an input method has composed, of a dead key for example, comes with the key code 0.
// Motif would look for that in front of its table of keys.
void translate_key(Display* display, KeyCode key, Modifiers modifiers, Modifiers* looked_at,
                   ::KeySym* symbol) {
  int first_key, last_key;
  XDisplayKeycodes(display, &first_key, &last_key);
  if (key >= first_key) return XmTranslateKey(display, key, modifiers, looked_at, symbol);
  *looked_at = ShiftMask | LockMask;
  *symbol = NoSymbol;
}

void explain_close(Widget shell, XtPointer, XtPointer) {
  std::printf(
      "\n%sDo not use the Windows title bar 'close' ('X') to close a window. \n"
      " Use the appropriate original QT7 button instead.\n",
      shell == toolkit().toplevel ? " " : "");
  std::fflush(stdout);
}

}  // namespace

Toolkit& toolkit() {
  static Toolkit shared;
  return shared;
}

std::vector<std::string> uidFullPath(std::span<const char* const> names) {
  std::vector<std::string> paths;
  for (const char* name : names) paths.push_back(std::string("/u/qt7/xeq/") + name);
  return paths;
}

int open_interface(int& argc, char** argv, std::span<const std::string> files,
                   std::span<const InterfaceCallback> callbacks) {
  MrmInitialize();
  Toolkit& shared = toolkit();
  // Icons that the interface files name are looked for in the operator's folder first.
  const std::string icons =
      real_path("/u/qt7/usr_data/icon/") + "%B:" + real_path("/u/qt7/def_data/icon/") + "%B";
  setenv("XBMLANGPATH", icons.c_str(), 1);
  shared.toplevel = XtAppInitialize(&shared.context, argv[0], nullptr, 0, &argc, argv,
                                    const_cast<char**>(kFallbacks), nullptr, 0);
  SetLocaleEnvironment();
  shared.display = XtDisplay(shared.toplevel);
  XtSetKeyTranslator(shared.display, translate_key);
  end_rests_by(ConnectionNumber(shared.display));
  if (const int result = open_files(files, callbacks)) return result;
  InitConfigure();
  shared.language = IntConf(setting::kLanguage);
  Screen* screen = DefaultScreenOfDisplay(shared.display);
  shared.colormap = DefaultColormapOfScreen(screen);
  InitTextDb(20);  // the buttons' captions
  measure_screen_size();
  ResourceFontCreate();
  tell_terminals_the_size();
  return kOk;
}

void size_main_window(int width, int height) {
  width = width ? std::min(scaled(width), usable_width()) : usable_width();
  height = height ? std::min(scaled(height), usable_height()) : usable_height();
  XtVaSetValues(toolkit().toplevel, XmNx, (usable_width() - width) / 2, XmNy,
                (usable_height() - height) / 2, XmNwidth, width, XmNheight, height, nullptr);
}

int mrm_init(int& argc, char** argv, std::span<const std::string> files,
             std::span<const InterfaceCallback> callbacks) {
  if (const int error = open_interface(argc, argv, files, callbacks)) return error;
  Toolkit& shared = toolkit();
  XtVaSetValues(shared.toplevel, XmNtitle, GetTitleDesc(1).c_str(), nullptr);
  size_main_window(0, 0);
  shared.mainwin = fetch_needed(shared.toplevel, "mainwin");
  XtManageChild(shared.mainwin);
  return kOk;
}

int mrm_FetchWidget(Widget parent, const char* name, Widget& fetched) {
  const char* self = "mrm_FetchWidget";
  lprintf(trace::kLevel, "%s: Enter - top = %ld; name = %s\n", self, number(parent), name);
  MrmType type;
  fetched = nullptr;
  const int result = fetch_scaled(parent, name, fetched, type);
  if (result == MrmSUCCESS) {
    lprintf(trace::kLevel, "%s: widgetptr = %ld; class = %d\n", self, number(fetched), type);
  } else {
    fetched = nullptr;
    lprintf(trace::kLevel, "%s: Could not find %s in parent %ld; rc = %d\n", self, name,
            number(parent), result);
  }
  return result;
}

int mrm_FetchLiteral(const char* name, std::string& value) {
  const char* self = "mrm_FetchLiteral";
  XtPointer text = nullptr;
  MrmCode type = 0;
  value.clear();
  const int result = static_cast<int>(
      MrmFetchLiteral(hierarchy, const_cast<char*>(name), toolkit().display, &text, &type));
  if (result == MrmSUCCESS) {
    lprintf(trace::kLevel, "%s: pptr = %ld; type = %d\n", self, number(text), type);
    if (type == MrmRtypeChar8 && text) value = static_cast<const char*>(text);
  } else {
    lprintf(trace::kLevel, "%s: Could not find %s in parent %d; RetVal = %d\n", self, name, 0,
            result);
  }
  return result;
}

int mrm_FetchLiteralWidget(Widget parent, const char* literal, Widget& fetched) {
  std::string name;
  fetched = nullptr;
  const int result = mrm_FetchLiteral(literal, name);
  return result == MrmSUCCESS ? mrm_FetchWidget(parent, name.c_str(), fetched) : result;
}

int mrm_LiteralToWidget(Widget parent, const char* literal, Widget& found) {
  std::string name;
  found = nullptr;
  const int result = mrm_FetchLiteral(literal, name);
  if (result != MrmSUCCESS) return result;
  found = XtNameToWidget(parent, name.c_str());
  return found ? MrmSUCCESS : MrmNOT_FOUND;
}

int mrm_FetchColor(const char* name, Pixel& color) {
  return static_cast<int>(MrmFetchColorLiteral(hierarchy, const_cast<char*>(name),
                                               toolkit().display, toolkit().colormap, &color));
}

int mrm_FetchIcon(const char* name, Pixel foreground, Pixel background, Pixmap& icon) {
  const int result = static_cast<int>(MrmFetchIconLiteral(
      hierarchy, const_cast<char*>(name), DefaultScreenOfDisplay(toolkit().display),
      toolkit().display, foreground, background, &icon));
  icon = result == MrmSUCCESS ? scaled_picture(icon, foreground, background) : 0;
  return result;
}

void end_for_want_of(std::string_view name, int code) {
  the_toolkit_host().end_with_error(name, code);
  std::abort();
}

Widget need_widget(Widget parent, const char* path) {
  if (Widget found = XtNameToWidget(parent, path)) return found;
  end_for_want_of(path, kErrInterface);
}

Widget fetch_needed(Widget parent, const char* name) {
  Widget fetched;
  if (mrm_FetchWidget(parent, name, fetched) != MrmSUCCESS) end_for_want_of(name, kErrInterface);
  return fetched;
}

Widget make_popup_shell(const char* name, std::string_view title) {
  Widget shell = XtVaCreatePopupShell(name, transientShellWidgetClass, toolkit().toplevel, XmNtitle,
                                      std::string(title).c_str(), XmNallowShellResize, True,
                                      XmNborderWidth, 2, nullptr);
  refuse_close_request(shell);
  return shell;
}

void refuse_close_request(Widget shell) {
  XtVaSetValues(shell, XmNdeleteResponse, XmDO_NOTHING, nullptr);
  const Atom close = XInternAtom(XtDisplay(shell), "WM_DELETE_WINDOW", False);
  XmAddWMProtocolCallback(shell, close, explain_close, nullptr);
}

void UpdateQT7TitleBar(std::string_view text) {
  if (!toolkit().toplevel) return;
  const std::string title = GetTitleDesc(1) + " " + std::string(text);
  XtVaSetValues(toolkit().toplevel, XmNtitle, title.c_str(), nullptr);
}

}  // namespace qt7

#ifdef __SANITIZE_ADDRESS__
// Xt and the font libraries never free what they load, so programs with windows can't be checked
// for leaks. All others are.
extern "C" int __lsan_is_turned_off() { return 1; }
#endif
