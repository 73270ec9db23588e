#include "qt7/screens/correct/execute_steps.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/ways/end_of_insertion.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/align321/state.h"
#include "qt7/screens/common/move_question.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/run/entries.h"
#include "qt7/screens/run/run_record.h"

namespace qt7 {
namespace {

// A macro that has come this far has written what it learned, and doesn't go on behind the run.
int end_macros(const char* caller) {
  if (!top_frame()) return kOk;
  if (const int error = flush_macrofile(caller)) return error;
  abort_macrofile(kOk);
  return kOk;
}

int edit_program(const pcd& record) {
  const std::string editor = varlate_get(record, 0);
  if (const int error = learn_end_of_insertion(false)) return error;
  if (const int error = end_macros("arg_execute")) return error;
  if (binsert_on()) SetNeedPreprocess(1);  // the joined text has its end, which appending takes off
  if (const int error = bBuildAscii("arg_execute")) return error;
  AddCall("executeeditor_entry", [editor] { executeeditor_entry(editor); });
  return kMacroWaits;
}

int offer_to_run() {
  if (const int error = end_macros("arg_execute")) return error;
  if (const int error = BuildAscii()) return error;
  AddCall("executellf_entry", [] { executellf_entry(); });
  return kMacroWaits;
}

// The command is learned, but what it calls isn't run.
int leave_it_at_that() {
  const int error = arg_dobuf();
  return error ? error : kMacroWaits;
}

int call_program(pcd& record, bool only_warns) {
  const int result =
      do_pcd(record, {AR.valid ? ValuesFrom::kFields : ValuesFrom::kRecord, InBuffer::kInsert},
             Interpret::kRun, record.major, record.minor);
  if (result == as_warning(kErrNoProgram) && record.minor == op::kA321Execute) {
    msgb_ok("A321", gm->co.ar[0].arg.str() +
                        " is a new alignment.\nIt is learned next, by A321/START with this name.");
    return leave_it_at_that();
  }
  if (is_warning(result)) {
    the_learn_screens().MsgeWarningPCD("ARGWARNING", record, as_error(result));
    return leave_it_at_that();
  }
  if (result) return result < 0 ? result : kMacroWaits;

  GetExecAddr(gm->co);
  // An alignment that measures again has asked itself, before it completed its program.
  const bool has_asked = record.minor == op::kA321Align && Misc321.iterates;
  if (only_warns && !has_asked)
    MsgeWarning("", ExecuteMsg(gm->co), true);
  else if (!only_warns && !XQ.auto_exec_sub && !confirm_move("EXECSUB", ExecuteMsg(gm->co)))
    return leave_it_at_that();
  if (record.minor != op::kA321Align) {
    if (const int error = flush_macrofile("EXECUTE_SUB")) return error;
    subroutine_macrofile("EXECUTE_SUB");
  }
  AddCall("executesub_entry", executesub_entry);
  return kMacroWaits;
}

}  // namespace

int arg_eos() {
  // The level closes when the end command is written, which a macro would do later.
  if (const int error = top_frame() ? flush_macrofile("arg_eos") : kOk) return error;
  if (cv()->LearnMode == kLearnMode) return kMacroWaits;
  if (const int error = end_macros("arg_eos")) return error;
  AddCall("eos_entry", eos_entry);
  return kMacroWaits;
}

int arg_execute(pcd& record) {
  if (record.minor == op::kExecText) return edit_program(record);
  if (record.minor == op::kExecProgram) return offer_to_run();
  const int option_class = fields_of(record).option_class;
  if (option_class == kCallsProgram2) return call_program(record, true);
  if (option_class == kCallsProgram && record.major != cmd::kScan)
    return call_program(record, false);
  return kMacroWaits;
}

}  // namespace qt7
