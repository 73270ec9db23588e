#include "qt7/interpreter/run/on_error.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/missing_results.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {

int32_t SystemErrNo = 0;
std::string SystemErrMsg;

namespace {

enum ErrorClass { kAllClasses, kServo, kGeneral, kOutOfTolerance, kPause, kClasses };

constexpr int kNoLimit = -1;
constexpr int kMissedTouch = 321, kMissedTouchOwnLink = 193;  // servo errors

// Places in the group of status variables.
constexpr int kOutOfToleranceCount = 2, kOutOfToleranceLimit = 4;

struct HandlerNode {
  std::string label;  // empty: no handler
  int level = 0;
  int limit = 0;  // of results out of tolerance
  bool operator==(const HandlerNode&) const = default;
};

// The newest handler is at the back. The first node belongs to the main program and stays.
using HandlerStack = std::vector<HandlerNode>;

struct ErrorHandlers {
  std::array<HandlerStack, kClasses> stack;
  std::vector<HandlerNode> entered;  // since a command has succeeded
} handlers;

int remove_handler(HandlerStack& stack) {
  if (stack.empty()) return kErrNothingThere;
  if (stack.back().level < SubLevel) return kErrOtherLevel;
  if (stack.size() > 1) {
    stack.pop_back();
    return 0;
  }
  stack.back().label.clear();
  return kErrNothingThere;
}

void empty_stack(HandlerStack& stack) {
  while (remove_handler(stack) == 0) {
  }
}

bool has_handler(const HandlerStack& stack) {
  return !stack.empty() && !stack.back().label.empty();
}

bool is_missed_touch(int code) {
  const int servo_error = current_servo_error();
  return code == kErrServo && (servo_error == kMissedTouch || servo_error == kMissedTouchOwnLink);
}

ErrorClass class_of(int code) {
  if (code == kErrServo && !is_missed_touch(code)) return kServo;
  if (code == kErrOutOfTolerance) return kOutOfTolerance;
  if (code == kAskPause) return kPause;
  return kGeneral;
}

// One whose own first command fails again would be entered for ever. A loop comes to its end all
// the same, and what the program waits for may still come. What a move has run into stays there.
bool helps(const HandlerNode& handler, int code) {
  constexpr std::chrono::milliseconds kBetweenTries{100};
  if (is_loop_jump(handler.label)) return true;
  if (std::ranges::count(handlers.entered, handler) == 0) {
    handlers.entered.push_back(handler);
    return true;
  }
  if (may_pass(code) && !is_obstacle(code)) return std::this_thread::sleep_for(kBetweenTries), true;
  handlers.entered.clear();
  return false;
}

// Whether a jump to the label would succeed once the levels below have been closed.
bool reaches(const std::string& label, int level) {
  const int current = SubLevel;
  SubLevel = level;
  int64_t position = 0;
  const bool found = is_loop_jump(label) || FindLabelRTL(label, position) == 0;
  SubLevel = current;
  return found;
}

void set_handler(ErrorClass error_class, std::string_view label, int limit = 0) {
  HandlerStack& stack = handlers.stack[error_class];
  if (stack.empty() || stack.back().level != SubLevel) stack.push_back({"", SubLevel, 0});
  stack.back().label = label;
  if (error_class == kGeneral) cv()->popup_enabled = 0;
  if (error_class == kOutOfTolerance) {
    stack.back().limit = limit;
    UpdateRsvLONG(kRsvStatus, kOutOfToleranceLimit, limit);
  }
}

std::string_view label_argument(const Co& co, int slot) { return co.ar[slot].arg; }

// ON_ERROR/ALL
int N_3400(Co& co, int) {
  const int limit = co.num_args_act == 1 || co.ar[1].ArgError != 0 ? 1 : co.ar[1].u.i;
  set_handler(kServo, label_argument(co, 0));
  set_handler(kOutOfTolerance, label_argument(co, 0), limit);
  set_handler(kPause, label_argument(co, 0));
  set_handler(kGeneral, label_argument(co, 0));
  return 0;
}

// ON_ERROR/SERVO
int N_3401(Co& co, int) {
  set_handler(kServo, label_argument(co, 0));
  return 0;
}

// ON_ERROR/GENERAL
int N_3402(Co& co, int) {
  set_handler(kGeneral, label_argument(co, 0));
  return 0;
}

// ON_ERROR/OUT_OF_TOL
int N_3403(Co& co, int) {
  set_handler(kOutOfTolerance, label_argument(co, 1), co.ar[0].u.i);
  return 0;
}

// ON_ERROR/RESET
int N_3404(Co& co, int) {
  int scope = 0, first = kAllClasses, second = kAllClasses;
  if (co.num_args_act > 0)
    if (const int error = GetIntNull(co, 0, 0, scope)) return error;
  if (co.num_args_act > 1)
    if (const int error = GetIntNull(co, 1, kAllClasses, first)) return error;
  if (co.num_args_act > 2)
    if (const int error = GetIntNull(co, 2, first, second)) return error;
  ResetON_ERROR(scope, first);
  if (co.num_args_act > 2 && second != first) ResetON_ERROR(scope, second);
  return 0;
}

// ON_ERROR/KEY
int N_3405(Co& co, int) {
  set_handler(kPause, label_argument(co, 0));
  return 0;
}

}  // namespace

int InitErrorStacks() {
  for (int c = kServo; c < kClasses; ++c) handlers.stack[c].assign(1, {});
  handlers.entered.clear();
  SystemErrNo = 0;
  SystemErrMsg.clear();
  return 0;
}

void ReleaseErrors() {
  ResetON_ERROR(0, kAllClasses);
  for (HandlerStack& stack : handlers.stack) stack.clear();
}

void PopOnErrorCurrLevel() { ResetON_ERROR(1, kAllClasses); }

int ResetON_ERROR(int scope, int error_class) {
  const int current = SubLevel;
  if (scope == 0) SubLevel = 0;
  if (scope == 2) SubLevel = 1;
  if (error_class == kAllClasses) {
    for (const ErrorClass c : {kGeneral, kServo, kOutOfTolerance, kPause})
      empty_stack(handlers.stack[c]);
  } else if (error_class > kAllClasses && error_class < kClasses) {
    empty_stack(handlers.stack[error_class]);
  }
  SubLevel = current;

  if (!has_handler(handlers.stack[kOutOfTolerance]))
    UpdateRsvLONG(kRsvStatus, kOutOfToleranceLimit, kNoLimit);
  else
    UpdateRsvLONG(kRsvStatus, kOutOfToleranceLimit, handlers.stack[kOutOfTolerance].back().limit);
  if (!has_handler(handlers.stack[kGeneral])) cv()->popup_enabled = 1;
  return 0;
}

int CheckOutTol() {
  const int limit = GetRsvLONG(kRsvStatus, kOutOfToleranceLimit);
  const int count = GetRsvLONG(kRsvStatus, kOutOfToleranceCount);
  return limit != kNoLimit && limit < count ? kErrOutOfTolerance : 0;
}

std::string handler_label(int code) {
  const HandlerStack& stack = handlers.stack[class_of(code)];
  return stack.empty() ? std::string() : stack.back().label;
}

bool RecoverableError(int code) {
  for (const int fatal :
       {kErrMissingHits, kErrFatal, kErrAborted, kErrProgramChanging, kJumped, kErrServoFatal})
    if (code == fatal) return false;
  return true;
}

bool stops_machine(int code) {
  for (const int stop : {kErrServo, kErrServoFatal, kErrAborted, kAskPause})
    if (code == stop) return true;
  return false;
}

bool may_pass(int code) {
  constexpr int kCodes[] = {
      // files
      kErrFileMissing, kErrHeadUnreadable, kErrOnlyHead, kErrCreate, kErrWriteHead, kErrWrite,
      kErrRemove, kErrRead, kErrOpen, kErrSystem,
      // ports, and who types there
      kErrPortClosed, kErrPortWrite, kErrPortRead, kErrInputNoNumber, kErrInputTooShort,
      // stations and other programs
      kErrStationTable, kErrCellLock, kErrNoStatistics, kErrWrongReply, kErrNoMessage,
      kErrNoReceiver, kErrCannotStart, kErrRequestRefused, kErrProcessEnded, kErrServerBusy,
      kErrSenderRefused,
      // the machine
      kErrTimeOut, kErrCompensation, kErrMessagesGone, kErrNotHomed, kErrNotReached,
      kErrRackCancelled, kErrRackAnswer, kErrRackStuck};
  return stops_machine(code) || std::ranges::count(kCodes, code) != 0;
}

bool is_obstacle(int code) { return class_of(code) == kServo; }

void handler_goes_well() { handlers.entered.clear(); }

int aerror(const char* caller, int code, bool values_have_ended) {
  if (!RecoverableError(code)) return code;
  BuildErrorStr(code);
  const ErrorClass error_class = class_of(code);
  const HandlerStack& stack = handlers.stack[error_class];
  if (!has_handler(stack)) return 0;
  // A handler's moves were not meant to begin where the operator has driven. He is there to choose.
  if (code == kErrServo && current_servo_error() == kDrivenInPause) return 0;
  const HandlerNode handler = stack.back();
  // What is being learned isn't jumped about in.
  if (program_level(handler.level).run_mode == kLearnMode) return 0;
  // Looked up before anything is closed: without the label the failing command must still stand
  // where it failed.
  if (!reaches(handler.label, handler.level)) {
    lprintf(trace::kOnErr, "%s: no label %s for error %d\n", caller, handler.label.c_str(), code);
    return 0;
  }
  if (error_class != kPause && !helps(handler, code)) return 0;

  if (error_class == kPause) {
    note_interrupted();
    the_run_display().x_down("Bring down the X Window");
  }
  SystemErrNo = is_missed_touch(code) ? kErrMissedTouch : code;
  SystemErrMsg = explained_error(code);
  the_measuring().StartErrorRecovery(0);
  PassedOver passed(values_have_ended);
  while (SubLevel > handler.level) {
    const int level = SubLevel;
    passed.to_end_of_level();
    if (IsSCANNominalActive()) (void)give_up_scan();
    if (SubLevel == level) CloseSub(0);
    if (SubLevel == level) return 0;  // its files can't be closed
  }
  if (IsSCANNominalActive() && drop_awaited_hits()) return 0;
  passed.to_label(handler.label);
  passed.note();
  return BranchRTL(handler.label) == 0 ? kJumped : 0;
}

void register_error_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kOnErrorAll, N_3400},      {op::kOnErrorServo, N_3401}, {op::kOnErrorGeneral, N_3402},
      {op::kOnErrorOutOfTol, N_3403}, {op::kOnErrorReset, N_3404}, {op::kOnErrorKey, N_3405}};
  add_handlers(kRows);
}

}  // namespace qt7
