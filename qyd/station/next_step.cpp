#include "qyd/station/next_step.h"

namespace qt7::qyd {
namespace {

enum Text {
  kPleaseWait = 173,
  kSwitchOnNext = 372,
  kHomeNext,
  kLoadNext,
  kExecuteNext,
  kRuns,
  kIsPaused,
  kEndNext
};

}  // namespace

NextStep next_step(const MeasuringSlot& slot) {
  const ShellState& now = state();
  if (slot.LoadingQT7()) return {kPauseButton, kPleaseWait};
  if (slot.AnyBodyRunning())
    return {kPauseButton, slot.status() == SlotState::kPaused ? kIsPaused : kRuns};
  if (!now.panel.usable[kStatusButton]) return {kPauseButton, kEndNext};
  if (!now.SERVO.power) return {kPowerButton, kSwitchOnNext};
  if (!now.SERVO.homed) return {kInitButton, kHomeNext};
  if (now.Selection.empty()) return {kLoadButton, kLoadNext};
  return {kExecuteButton, kExecuteNext};
}

}  // namespace qt7::qyd
