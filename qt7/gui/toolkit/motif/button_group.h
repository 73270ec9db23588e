// Which buttons of a screen may act now. Waits inside a button's action still serve events, so a
// second press must find its group switched off.
#pragma once
#include <cstdint>
#include <functional>
#include <span>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct ButtonGroup {
  uint32_t managed = 0xffff;
  uint32_t sensitive = 0xffff;
};

uint32_t CmdsSensitive(ButtonGroup&, uint32_t mask, uint32_t value);
void CmdsManage(ButtonGroup&, uint32_t mask, uint32_t value);
bool CmdsIsSensitive(const ButtonGroup&, uint32_t mask);
void CmdsManageChild(Widget, ButtonGroup&, uint32_t mask, bool on);
void CmdsManageChildren(std::span<const Widget>, ButtonGroup&, uint32_t mask, bool on);
void CmdsSensitiveChild(Widget, ButtonGroup&, uint32_t mask, bool on);

// A pressed button: when its bit may act, the group is off and the busy cursor on while the action
// runs. The action answers whether the group is to be on again afterwards.
void run_command(ButtonGroup&, uint32_t bit, const char* name, const std::function<bool()>& action);

}  // namespace qt7
