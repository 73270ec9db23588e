#include "qt7/gui/frame/macro_button.h"

#include <Xm/XmAll.h>

#include <cctype>
#include <cstdlib>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7 {

void WidgetObject::attach(Widget widget) {
  if (widget) {
    if (name_.empty()) name_ = XtName(widget);
    widget_ = widget;
  }
  lprintf(trace::kLevel, "%s: %s\n", "widgetNew", name_.c_str());
}

int WidgetObject::set(std::string_view text) {
  lprintf(trace::kLevel, "widgetSet: %s, %s\n", name_.c_str(), std::string(text).c_str());
  LabelSetString(widget_, text);
  return kOk;
}

void WidgetObject::manage(bool on) {
  lprintf(trace::kLevel, "widgetManage: %s, %d\n", name_.c_str(), on);
  qt7::manage(widget_, on);
}

void MacroButton::attach(Widget widget, ButtonGroup& group, uint32_t bit) {
  WidgetObject::attach(widget);
  group_ = &group;
  bit_ = bit;
  if (!widget) return;
  on_press(widget, [this] { press(); });
  (void)set_icon(std::string(icon_));  // that a macro has chosen already
}

int MacroButton::set(std::string_view text) {
  const std::string value(text);
  lprintf(trace::kLevel, "ButtonMacSet: %s, %s\n", name_.c_str(), value.c_str());
  const int file_class = dirEXT(text);
  if (file_class == kIconClass) return set_icon(text);
  if (file_class == kMacroClass)
    macro_ = value;
  else if (text == "FALSE" || text == "TRUE")
    enabled_ = text == "TRUE";
  else if (!text.empty() && std::isdigit(static_cast<unsigned char>(text[0])))
    enabled_ = std::atoi(value.c_str()) != 0;
  else
    macro_ = value;
  return kOk;
}

void MacroButton::manage(bool on) {
  if (group_) CmdsManageChild(widget_, *group_, bit_, on && enabled_);
}

int MacroButton::set_icon(std::string_view icon) {
  if (icon.empty()) return kOk;
  if (!widget_) {
    std::string path;
    if (dirPath(path, icon, kIconClass)) return kErrIcon;
    return icon_ = icon, kOk;
  }
  Pixel foreground = 0, background = 0;
  XtVaGetValues(widget_, XmNforeground, &foreground, XmNbackground, &background, nullptr);
  const Pixmap picture = UseXmGetPixmap(icon, foreground, background);
  if (!picture) return kErrIcon;
  LabelSetPixmap(widget_, picture, 0, 0);
  UseXmDestroyPixmap(picture_);
  picture_ = picture;
  icon_ = icon;
  return kOk;
}

void MacroButton::set_action(Action action) {
  macro_.clear();
  action_ = std::move(action);
}

void MacroButton::press() {
  if (!group_ || !CmdsIsSensitive(*group_, bit_)) return;
  lprintf(trace::kLevel, "buttonMacActivateCallback: %s\n", name_.c_str());
  if (!macro_.empty())
    the_macros().run_macro(macro_, false, false, false);
  else if (action_)
    action_(name_);
}

}  // namespace qt7
