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
  kEndNext,
  kLoadOffLine = 393,
  kExecuteOffLine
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
  const bool measures = now.SERVO.on_line;
  if (now.Selection.empty()) return {kLoadButton, measures ? kLoadNext : kLoadOffLine};
  return {kExecuteButton, measures ? kExecuteNext : kExecuteOffLine};
}

}  // namespace qt7::qyd
