#include "qyd/station/measuring_slot.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qyd/station/labels.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text { kLoadingFailed = 214, kServerDied = 353, kRunBrokenOff = 391 };

constexpr int32_t kCompileAndExecute = 0x1 | kMayExecute;
constexpr int kSimulationMode = 2;

struct RunRow {
  Run run;
  PassThroughRequest request;
  int32_t process_part;
  const char* file_kind;
};
constexpr RunRow kRuns[] = {
    {Run::kContinuous, kExecuteProgram, kCompileAndExecute, "llf"},
    {Run::kInSteps, kExecuteProgram, kCompileAndExecute | kStepMode, "llf"},
    {Run::kLearn, kLearnPart, kCompileAndExecute, "llf"},
    {Run::kAppend, kLearnPart, kCompileAndExecute | kAppendToPart, "llf"},
    {Run::kInspect, kLearnPart, kCompileAndExecute | kInspectMode, "INSPECT"},
};
const RunRow& row_of(Run run) { return *std::ranges::find(kRuns, run, &RunRow::run); }

// Statistics package, contour editor, contour analysis.
constexpr struct {
  int32_t code;
  int text;
} kAuxiliaryFailures[] = {{kStartStatistics, 103}, {24, 132}, {27, 217}};

std::string with_ok(int text) { return GetLabText(text) + "\n" + GetLabText(kPressOk); }

int32_t option_word() {
  return GetOpMode() == 0                 ? 0
         : GetOpMode() == kSimulationMode ? kNoController | kLearnWithoutController
                                          : kNoController;
}

}  // namespace

bool MeasuringSlot::AnyBodyRunning() const {
  return status_ == SlotState::kRunning || status_ == SlotState::kPaused;
}

void MeasuringSlot::StartDalvo(Run run) {
  Panel& panel = state().panel;
  panel.allow({kInitButton, kLoadButton, kExecuteButton, kProgramButton}, false);
  panel.lamp[kExecuteButton] = false;
  ServerMessage message = {.tag = static_cast<int32_t>(run), .code = kStartMeasuring};
  StartData start = {.option_word = option_word(), .program_kind = state().SERVO.kind};
  // Where a pass-through has its process-part bits.
  if (row_of(run).request == kExecuteProgram)
    std::end(start.unused1)[-1] = row_of(run).process_part;
  message.set(start);
  if (!send_(message)) return fail_start(GetLabText(kStartFailed));
  awaits_reply_ = true;
  idle_before_reply_ = 0;
  command_ = run;
  end_tag_.reset();
}

bool MeasuringSlot::pause() {
  if (status_ != SlotState::kRunning ||
      !request({.request = kPauseProgram, .part = {}, .file_kind = {}},
               static_cast<int>(Run::kContinuous)))
    return false;
  status_ = SlotState::kPaused;
  state().panel.lamp[kPauseButton] = false;
  return true;
}

void MeasuringSlot::ask_to_end(int tag) {
  if (!QT7Loaded()) return;
  command_.reset();
  end_tag_ = tag;
  if (APID_) request({.request = kGentleKill, .part = {}, .file_kind = {}}, tag);
}

void MeasuringSlot::take(const ServerMessage& message) {
  if (message.code == kStartMeasuring) take_start_result(message);
  if (message.code == kProgramStatus) {
    const auto report = message.get<StatusData>();
    homing_in_doubt |= report.state == kIsIdle && report.error == kErrNotHomed;
    take_report(message.other_pid, report.state);
  }
  for (const auto& failure : kAuxiliaryFailures)
    if (message.code == failure.code && message.status != kDone)
      notices.push_back(with_ok(failure.text));
}

void MeasuringSlot::server_died() {
  fail_start(with_ok(kServerDied));
  state().panel.lamp[kExecuteButton] = state().panel.lamp[kPauseButton] = false;
}

void MeasuringSlot::take_start_result(const ServerMessage& message) {
  if (message.status == kDone) {
    const int pid = message.other_pid;
    const bool idle = pid == idle_before_reply_ || (pid == APID_ && status_ == SlotState::kIdle);
    awaits_reply_ = false;
    APID_ = pid;
    if (idle) became_idle();
  } else if (message.status >= kExists && message.status <= kNotStarted) {
    if (command_) notices.push_back(with_ok(kLoadingFailed));
    fail_start(GetLabText(kStartFailed));
  } else if (message.status == kProgramEnded) {
    // Its window just goes, as at the end of a good run.
    if (AnyBodyRunning() && !end_tag_) notices.push_back(with_ok(kRunBrokenOff));
    status_ = SlotState::kEmpty;
    APID_ = 0;
    if (awaits_reply_) return;  // the one before; the server is starting another
    if (command_) notices.push_back(GetLabText(kStartFailed));
    end_tag_.reset();
    back_to_shell();
  }
}

void MeasuringSlot::take_report(int pid, int report) {
  if (report == kIsIdle && awaits_reply_) {
    idle_before_reply_ = pid;
  } else if (pid != APID_) {
    return;
  } else if (report == kIsIdle) {
    became_idle();
  } else if (report == kIsExecuting || report == kHasContinued || report == kHasPaused) {
    status_ = report == kHasPaused ? SlotState::kPaused : SlotState::kRunning;
    state().panel.lamp[kPauseButton] = report != kHasPaused;
    run_changed = true;
  }
}

void MeasuringSlot::became_idle() {
  status_ = SlotState::kIdle;
  if (end_tag_)  // while it started it took no requests
    ask_to_end(*end_tag_);
  else if (command_)
    SendPassthru();
  else
    back_to_shell();
}

void MeasuringSlot::SendPassthru() {
  const RunRow& row = row_of(*std::exchange(command_, std::nullopt));
  Panel& panel = state().panel;
  if (!request({.request = row.request,
                .part = {state().Selection},
                .file_kind = {row.file_kind},
                .process_part = row.process_part},
               static_cast<int>(row.run))) {
    notices.push_back(GetLabText(kStartFailed));
    return panel.allow_only_pause();
  }
  status_ = SlotState::kRunning;
  panel.allow({kInitButton, kLoadButton, kExecuteButton}, false);
  panel.allow({kProgramButton, kPauseButton}, true);
  panel.lamp[kExecuteButton] = row.request == kExecuteProgram;
  panel.lamp[kPauseButton] = true;
}

bool MeasuringSlot::request(PassThroughData data, int tag) {
  ServerMessage message = {.tag = tag, .other_pid = APID_, .code = kPassThrough};
  message.set(data);
  return send_(message);
}

void MeasuringSlot::back_to_shell() {
  command_.reset();
  FixButtons();
  state().panel.lamp[kExecuteButton] = state().panel.lamp[kPauseButton] = false;
  shells_turn = true;
}

void MeasuringSlot::fail_start(const std::string& why) {
  status_ = SlotState::kEmpty;
  APID_ = 0;
  awaits_reply_ = false;
  command_.reset();
  end_tag_.reset();
  notices.push_back(why);
  state().panel.allow_only_pause();
  shells_turn = true;
}

}  // namespace qt7::qyd
