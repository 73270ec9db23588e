#include "qt7/screens/results/results_parts.h"

#include <Xm/XmAll.h>

#include "qt7/gui/toolkit/motif/scale.h"

namespace qt7 {

Widget make_label(Widget parent, const std::string& name, const char* color_class) {
  Widget label = XtVaCreateManagedWidget(name.c_str(), xmLabelWidgetClass, parent, XmNalignment,
                                         XmALIGNMENT_BEGINNING, XmNrecomputeSize, False,
                                         XmNmarginWidth, scaled(2), XmNmarginHeight, 0, nullptr);
  SetLabelFGBG(label, color_class, kAddLabel, kBlack, kGray);
  return label;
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
