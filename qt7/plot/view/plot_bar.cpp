#include "qt7/plot/view/plot_bar.h"

#include <Xm/XmAll.h>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7::plot {
namespace {

// Pixels of an 800 x 600 screen.
constexpr int kButtonHeight = 44, kGap = 3, kCounterWidth = 200;

constexpr struct {
  PlotBar::Part part;
  const char* name;
  const char* color_class;
  const char* icon;
  Look look;
  const char* hint;  // none: the picture has its usual caption
} kButtons[] = {{PlotBar::kEscape, "plotESC", "Escape", "ESC.ICN", kNo, nullptr},
                {PlotBar::kWarp, "plotWARP", "CadWarp", "WARPHOME.ICN", kAction, "MOVE WINDOW ..."},
                {PlotBar::kPreviousPage, "plotPREV", "CadPrevPage", "UP.ICN", kAction,
                 "ESCAPE TO PREVIOUS PAGE"},
                {PlotBar::kOkButton, "plotOK", "OK", "OK.ICN", kYes, nullptr}};

Widget make_label(Widget bar, const char* name, const char* color_class, int alignment) {
  Widget label = XtVaCreateWidget(name, xmLabelWidgetClass, bar, XmNalignment, alignment,
                                  XmNmarginLeft, scaled(5), XmNrecomputeSize, False, nullptr);
  SetLabelFGBG(label, color_class, kForgetLabel, kFrame.foreground, kFrame.background);
  name_window(label);
  return label;
}

void set_place(Widget part, int x, int width) {
  XtVaSetValues(part, XmNx, x, XmNy, scaled(kGap), XmNwidth, std::max(width, 1), XmNheight,
                scaled(kButtonHeight), nullptr);
}

}  // namespace

PlotBar::PlotBar(Widget parent, const Pressed& pressed, const Hinted& hinted)
    : bar_(XtVaCreateWidget("plotBAR", xmDrawingAreaWidgetClass, parent, XmNmarginWidth, 0,
                            XmNmarginHeight, 0, XmNresizePolicy, XmRESIZE_NONE, nullptr)),
      prompt_(make_label(bar_, "Prompt", "CadPrompt", XmALIGNMENT_BEGINNING)) {
  SetLabelFGBG(bar_, "Toolbar", kForgetLabel, kFrame.foreground, kFrame.background);
  for (const auto& row : kButtons) {
    const std::string caption = row.hint ? "" : GetTextPtr(kText20, usual_button_text(row.icon));
    Widget button = parts_[row.part] =
        make_button(bar_, row.name, row.color_class, row.icon, caption);
    SetPixmapFGBG(button, row.color_class, row.icon, kIconButton, row.look.foreground,
                  row.look.background);
    if (row.hint) {
      XtVaSetValues(button, XmNlabelType, XmPIXMAP, XmNmarginWidth, 0, XmNmarginRight, 0, nullptr);
      on_pointer_entry(button, [hinted, hint = row.hint] { hinted(hint); });
      on_pointer_exit(button, [hinted] { hinted(""); });
    }
    Dimension width = 0;
    XtVaGetValues(button, XmNwidth, &width, nullptr);
    widths_[row.part] = width;
    XtVaSetValues(button, XmNrecomputeSize, False, nullptr);
    on_press(button, [pressed, part = row.part] { pressed(part); });
    XtUnmanageChild(button);
  }
  parts_[kCounter] = make_label(bar_, "Counter", "CadCounter", XmALIGNMENT_END);
  widths_[kCounter] = scaled(kCounterWidth);
  show_prompt("");
  XtManageChild(prompt_);
}

int PlotBar::height() { return scaled(kButtonHeight + 2 * kGap); }

int PlotBar::narrowest() const {
  return widths_[kEscape] + widths_[kWarp] + widths_[kPreviousPage] + widths_[kOkButton] +
         5 * scaled(kGap);
}

void PlotBar::lay_out(int y, int width) {
  width_ = width;
  XtVaSetValues(bar_, XmNx, 0, XmNy, y, XmNwidth, width, XmNheight, height(), nullptr);
  arrange();
}

void PlotBar::arrange() {
  const int gap = scaled(kGap);
  int left = gap, right = width_ - gap;
  for (const Part part : {kEscape, kWarp, kPreviousPage}) {
    if (!XtIsManaged(parts_[part])) continue;
    set_place(parts_[part], left, widths_[part]);
    left += widths_[part] + gap;
  }
  for (const Part part : {kOkButton, kCounter}) {
    if (!XtIsManaged(parts_[part])) continue;
    const int width =
        part == kCounter ? std::min(widths_[part], (right - left) / 2) : widths_[part];
    set_place(parts_[part], right - width, width);
    right -= width + gap;
  }
  set_place(prompt_, left, right - left);
}

void PlotBar::show(bool on) { manage(bar_, on); }

void PlotBar::show(Part part, bool on) {
  manage(parts_[part], on);
  arrange();
}

void PlotBar::set_usable(Part button, bool on) { qt7::set_usable(parts_[button], on); }
void PlotBar::show_prompt(std::string_view text) { show_fitted(prompt_, text, kFont18); }
void PlotBar::show_counter(std::string_view text) { show_fitted(parts_[kCounter], text, kFixed14); }

}  // namespace qt7::plot
