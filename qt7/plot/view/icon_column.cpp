#include "qt7/plot/view/icon_column.h"

#include <Xm/XmAll.h>

#include <cctype>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/plot/view/plot_pages.h"

namespace qt7::plot {
namespace {

// Pixels of an 800 x 600 screen.
constexpr int kSide = 33, kPitch = 38, kTop = 5, kLeft = 2;

struct Colours {
  Pixel foreground, background;
};

Colours colours_of_letter(char letter) {
  const CodeColors& pair = code_colors(static_cast<char>(std::toupper(letter)));
  Colours colours = {static_cast<Pixel>(pair.foreground), static_cast<Pixel>(pair.background)};
  if (std::islower(letter)) std::swap(colours.foreground, colours.background);
  return colours;
}

Colours pale_colours() { return {palette_color(kDimGray), palette_color(kGray)}; }

Widget plotpagebutton_create(Widget column, int x, int y) {
  Widget button = XtVaCreateWidget("plotpageICON", xmPushButtonWidgetClass, column, XmNx, x, XmNy,
                                   y, XmNwidth, scaled(kSide), XmNheight, scaled(kSide),
                                   XmNlabelType, XmPIXMAP, XmNrecomputeSize, False, XmNmarginWidth,
                                   0, XmNmarginHeight, 0, XmNhighlightThickness, 0, XmNtraversalOn,
                                   False, XmNfillOnArm, False, nullptr);
  SetLabelFGBG(button, "CadIcon", kForgetLabel, kAction.foreground, kAction.background);
  name_window(button);
  return button;
}

void hide(Widget button) {
  XtUnmanageChild(button);
  XtVaSetValues(button, XmNlabelPixmap, XmUNSPECIFIED_PIXMAP, XmNlabelInsensitivePixmap,
                XmUNSPECIFIED_PIXMAP, nullptr);
}

}  // namespace

// Not from the cache: that frees a picture when a page of the main window that has it too goes.
class IconColumn::Icon {
 public:
  explicit Icon(const PageButton& button)
      : colours_(colours_of_letter(button.letter)),
        picture_(read(button, colours_)),
        pale_(read(button, pale_colours())) {}
  ~Icon() {
    UseXmDestroyPixmap(picture_);
    UseXmDestroyPixmap(pale_);
  }
  Icon(const Icon&) = delete;

  bool was_found() const { return picture_ && pale_; }
  void put_on(Widget button, bool usable) const {
    XmChangeColor(button, (usable ? colours_ : pale_colours()).background);
    XtVaSetValues(button, XmNlabelPixmap, picture_, XmNlabelInsensitivePixmap, pale_, nullptr);
    XtSetSensitive(button, usable);
    XtManageChild(button);
  }

 private:
  static Pixmap read(const PageButton& button, const Colours& colours) {
    return UseXmGetPixmap(button.picture, colours.foreground, colours.background);
  }

  Colours colours_;
  Pixmap picture_, pale_;
};

IconColumn::IconColumn(Widget parent, int height, const Pressed& pressed, const Pointed& pointed)
    : column_(XtVaCreateWidget("plotICONS", xmDrawingAreaWidgetClass, parent, XmNwidth, width(),
                               XmNheight, height, XmNmarginWidth, 0, XmNmarginHeight, 0,
                               XmNresizePolicy, XmRESIZE_NONE, nullptr)) {
  SetLabelFGBG(column_, "Toolbar", kForgetLabel, kFrame.foreground, kFrame.background);
  name_window(column_);
  for (int slot = 0; slot < kPlotPageSlots; ++slot) {
    const int y = scaled(kTop + kPitch * (slot / 2));
    if (y + scaled(kSide) > height) break;
    Widget button = plotpagebutton_create(column_, scaled(kLeft + kPitch * (slot % 2)), y);
    on_press(button, [pressed, slot] { pressed(slot); });
    on_pointer_entry(button, [pointed, slot] { pointed(slot, true); });
    on_pointer_exit(button, [pointed, slot] { pointed(slot, false); });
    buttons_.push_back(button);
  }
  icons_.resize(buttons_.size());
}

// The buttons may live a little longer, and must not be drawn without their pictures.
IconColumn::~IconColumn() {
  for (Widget button : buttons_) hide(button);
}

int IconColumn::width() { return scaled(2 * kPitch); }

void IconColumn::show(bool on) { manage(column_, on); }

int IconColumn::plotpage_manage(std::span<const PageButton> page) {
  std::vector<std::unique_ptr<Icon>> icons(buttons_.size());
  for (std::size_t slot = 0; slot < std::min(icons.size(), page.size()); ++slot) {
    if (is_gap(page[slot])) continue;
    icons[slot] = std::make_unique<Icon>(page[slot]);
    if (!icons[slot]->was_found()) return failed_in(page[slot].picture, kErrIcon);
  }
  icons_.swap(icons);  // the old ones go when no button has them any more
  paint();
  return kOk;
}

void IconColumn::SetSensitive_wMenu(bool on) {
  if (std::exchange(usable_, on) != on) paint();
}

void IconColumn::paint() {
  for (std::size_t slot = 0; slot < buttons_.size(); ++slot)
    icons_[slot] ? icons_[slot]->put_on(buttons_[slot], usable_) : hide(buttons_[slot]);
}

}  // namespace qt7::plot
