#include "qt7/gui/macro/language/execute_run.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/macro_screens.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"

namespace qt7 {
namespace {

struct ProgramCall {
  std::string_view name;
  int code;
  int command;
  int32_t option;
  bool name_is_argument = false;
};
constexpr ProgramCall kCalls[] = {{"TEXT", 3, cmd::kExec, op::kExecText, true},
                                  {"BLOCK", 4, cmd::kExec, op::kExecText, true},
                                  {"LLF", 5, cmd::kExec, op::kExecProgram},
                                  {"STOP", 7, cmd::kEndof, op::kEndofProgram},
                                  {"SUBROUTINE", 8, cmd::kExec, op::kExecSubroutine}};

constexpr struct {
  std::string_view name;
  int (*act)();
} kActions[] = {{"CALCULATOR", [] { return 0; }},
                {"COUNTER", [] { return std::min(the_learn_screens().CN_on(), 0); }},
                {"POINT", [] { return the_learn_screens().meascmds_hit(); }},
                {"VIEWBLOCK", [] { return std::min(the_macro_screens().view_blocks(), 0); }}};

void macro_CALL(const ProgramCall& call) {
  const BusyScope busy("macro_CALL");
  var_initarg(call.command, call.option, true);
  int result = pcd_new(*D1, call.command, call.option, kPower, 0);
  if (result == 0 && call.name_is_argument) result = varlate_put(*D1, 0, call.name);
  if (result == 0) result = arg_entry(*D1, ARG_KEYIN, "ok");
  if (result < 0) pop_macrofile(result);
}

}  // namespace

int RunFunc(const std::string& name) {
  me.execRun = 0;
  for (const ProgramCall& call : kCalls)
    if (call.name == name) return me.execRun = call.code, kOk;
  for (const auto& action : kActions)
    if (action.name == name) return action.act();
  return push_macrofile(name, top_frame()->outputMacro, false);
}

bool IsExecRun() { return me.execRun != 0; }

int ExecRun(int result) {
  const int code = std::exchange(me.execRun, 0);
  for (const ProgramCall& call : kCalls)
    if (call.code == code) AddCall("macro_CALL", [&call] { macro_CALL(call); });
  return result;
}

}  // namespace qt7
