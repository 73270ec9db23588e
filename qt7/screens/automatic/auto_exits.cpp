#include "qt7/screens/automatic/auto_exits.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/explain_failure.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/measure/learning/fill_arguments.h"
#include "qt7/measure/machine_state.h"
#include "qt7/screens/arguments/argument_screen.h"
#include "qt7/screens/automatic/auto_window.h"
#include "qt7/screens/common/state_confirmation.h"

namespace qt7 {
namespace {

void auto_abort(std::string_view answer) {
  if (answer == "esc") return;
  auto_down();
  AR.record->error = kErrAborted;
  give_up_command();
}

}  // namespace

int parse_with_empty_arguments(OnScreen action) {
  pcd& record = *AR.record;
  const int result = do_pcd(record, {ValuesFrom::kFields, InBuffer::kNothing, action},
                            Interpret::kCheckWithGaps, record.major, record.minor);
  parsed_command() = gm->co;
  return result;
}

bool has_empty_arguments() { return AR.record->error == kErrArgumentEmpty; }

Co& parsed_command() {
  static Co co;
  return co;
}

int fill_empty_arguments(std::span<const double, 9> position) {
  const BusyScope busy("BuildAutoCo");
  Co& co = parsed_command();
  forget_explanation();
  const int result = BuildAutoCo(co, position);
  if (result) explain_failure(co, result, result);
  return CopyVALIDNULL(*AR.record, co, result);
}

int autoerr_down(int error) {
  auto_down();
  pcd& record = *AR.record;
  // A move inside an open feature leaves that feature as it is.
  if (record.type & kFeatureRecord) (void)StartErrorRecovery(kKeepController);
  record.error = static_cast<int16_t>(error);
  if (arg_manage(error != kOk) < 0) give_up_command();
  return kMacroWaits;
}

void autocmds_esc() {
  if (AR.where == ARG_EXECUTE) return void(autoerr_down(kErrArgumentEmpty));
  state_entry({GetTextPtr(kText20, kThrowAwayText), kMarkMacro, auto_abort, kAskWhenSaved});
}

int hand_back_to_run() {
  pcd& record = *AR.record;
  if (const int error = do_pcd(record, {}, Interpret::kCheck, record.major, record.minor))
    return autoerr_down(error);
  auto_down();
  Xarg_down('X');
  return kMacroWaits;
}

}  // namespace qt7
