#include "qt7/screens/results/results_parts.h"

#include <Xm/XmAll.h>

#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"

namespace qt7 {

Widget make_label(Widget parent, const std::string& name, const char* color_class) {
  Widget label = XtVaCreateManagedWidget(name.c_str(), xmLabelWidgetClass, parent, XmNalignment,
                                         XmALIGNMENT_BEGINNING, XmNrecomputeSize, False,
                                         XmNmarginWidth, scaled(2), XmNmarginHeight, 0, nullptr);
  SetLabelFGBG(label, color_class, kAddLabel, kBlack, kGray);
  return label;
}

Widget make_toggle(Widget parent, const std::string& name, const std::string& command) {
  Widget toggle = XtVaCreateManagedWidget(
      name.c_str(), xmToggleButtonWidgetClass, parent, XmNindicatorSize, scaled(18), XmNspacing,
      scaled(4), XmNhighlightThickness, 0, XmNshadowThickness, 0, XmNtraversalOn, False, nullptr);
  SetLabelFGBG(toggle, "PPVWorkArea", kAddLabel, kBlack, kGray);
  XtVaSetValues(toggle, XmNselectColor, palette_color(kGreen), nullptr);
  set_font(toggle, kFont14);
  name_window(toggle);
  // In a radio box the toggle that goes off is told too.
  on_callback(toggle, XmNvalueChangedCallback, [toggle, command](void*) {
    Boolean one_of_many = False;
    XtVaGetValues(XtParent(toggle), XmNradioBehavior, &one_of_many, nullptr);
    if (!one_of_many || XmToggleButtonGetState(toggle)) ResCmds(command);
  });
  return toggle;
}

void put_in(Widget child, Cell cell, int gap) {
  const int offset = scaled(gap);
  XtVaSetValues(child, XmNleftAttachment, XmATTACH_POSITION, XmNleftPosition, cell.left,
                XmNtopAttachment, XmATTACH_POSITION, XmNtopPosition, cell.top, XmNrightAttachment,
                XmATTACH_POSITION, XmNrightPosition, cell.right, XmNbottomAttachment,
                XmATTACH_POSITION, XmNbottomPosition, cell.bottom, XmNleftOffset, offset,
                XmNrightOffset, offset, XmNtopOffset, offset, XmNbottomOffset, offset, nullptr);
}

}  // namespace qt7
