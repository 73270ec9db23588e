#include "qt7/screens/common/toggles.h"

#include <Xm/XmAll.h>

#include <utility>

#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"

namespace qt7 {

Widget add_toggle(Widget box, const std::string& name, std::string_view color_class,
                  std::string_view text, std::function<void(bool)> changed) {
  Boolean radio = False;
  XtVaGetValues(box, XmNradioBehavior, &radio, nullptr);
  Widget toggle = XtVaCreateManagedWidget(
      name.c_str(), xmToggleButtonWidgetClass, box, XmNindicatorType,
      radio ? XmONE_OF_MANY_ROUND : XmN_OF_MANY, XmNindicatorOn,
      radio ? XmINDICATOR_FILL : XmINDICATOR_CHECK_BOX, XmNindicatorSize, scaled(16), XmNspacing,
      scaled(6), XmNmarginHeight, 0, XmNshadowThickness, 0, XmNhighlightThickness, scaled(1),
      XmNdetailShadowThickness, scaled(1), XmNrenderTable, window_font(kFont14), nullptr);
  LabelSetString(toggle, text);
  SetLabelFGBG(toggle, color_class, kAddLabel, kPlain.foreground, kPlain.background);
  XtVaSetValues(toggle, XmNselectColor, palette_color(radio ? kBlue : kWhite), XmNunselectColor,
                palette_color(kWhite), nullptr);
  on_callback(toggle, XmNvalueChangedCallback, [changed = std::move(changed)](void* reason) {
    changed(static_cast<XmToggleButtonCallbackStruct*>(reason)->set);
  });
  name_window(toggle);
  return toggle;
}

}  // namespace qt7
