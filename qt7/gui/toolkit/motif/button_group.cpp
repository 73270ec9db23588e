#include "qt7/gui/toolkit/motif/button_group.h"

#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"

namespace qt7 {

uint32_t CmdsSensitive(ButtonGroup& group, uint32_t mask, uint32_t value) {
  return group.sensitive = (group.sensitive & ~mask) | (mask & value & group.managed);
}

void CmdsManage(ButtonGroup& group, uint32_t mask, uint32_t value) {
  group.managed = (mask & value) | (group.managed & ~mask);
  group.sensitive = group.managed;
}

bool CmdsIsSensitive(const ButtonGroup& group, uint32_t mask) {
  return (group.sensitive & mask) != 0;
}

void CmdsManageChild(Widget widget, ButtonGroup& group, uint32_t mask, bool on) {
  manage(widget, on);
  CmdsManage(group, mask, on ? mask : 0);
}

void CmdsManageChildren(std::span<const Widget> widgets, ButtonGroup& group, uint32_t mask,
                        bool on) {
  for (std::size_t i = widgets.size(); i-- > 0;) manage(widgets[i], on);
  CmdsManage(group, mask, on ? mask : 0);
}

void CmdsSensitiveChild(Widget widget, ButtonGroup& group, uint32_t mask, bool on) {
  set_usable(widget, on);
  CmdsManage(group, mask, on ? mask : 0);
}

void run_command(ButtonGroup& group, uint32_t bit, const char* name,
                 const std::function<bool()>& action) {
  if (!CmdsIsSensitive(group, bit)) return;
  const BusyScope busy(name);
  CmdsSensitive(group, ~0u, 0);
  if (action()) CmdsSensitive(group, ~0u, ~0u);
}

}  // namespace qt7
