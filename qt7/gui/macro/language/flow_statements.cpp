// Statements that steer a macro and set its variables.
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/execute_run.h"
#include "qt7/gui/macro/language/statement.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/interpreter/values/argument_check.h"

namespace qt7 {
namespace {

int skip_to(std::initializer_list<std::string_view> keywords, int when_missing) {
  return macrocmd_skip(keywords).empty() ? when_missing : kOk;
}

int macrocmd_IF(const Statement& s) {
  return eval_bool(s.args[0]) ? kOk : skip_to({"ELSE", "ENDIF"}, kErrNoEndIf);
}
int macrocmd_ELSE(const Statement&) { return skip_to({"ENDIF"}, kErrNoEndIf); }
int macrocmd_BREAK(const Statement&) { return skip_to({"ENDSWITCH"}, kErrNoEndSwitch); }

int macrocmd_SWITCH(const Statement& s) {
  top_frame()->switchVal = s.text(0);
  top_frame()->switch_number = number_of(s.args[0]);
  return kOk;
}

int macrocmd_CASE(const Statement& s) {
  const MacroFrame& frame = *top_frame();
  const MacroValue sought = PlainText{frame.switchVal, frame.switch_number};
  for (const MacroValue& value : s.args)
    if (macro_compare(sought, value) == 0) return kOk;
  const std::string found = macrocmd_skip({"CASE", "DEFAULT", "ENDSWITCH"});
  if (found == "CASE") bline_prev(frame.lines.get());
  return found.empty() ? kErrNoCase : kOk;
}

int macrocmd_GOTO(const Statement& s) {
  bline_rewind(top_frame()->lines.get());
  return skip_to({s.text(0)}, kErrNoLabel) ? error_about(kErrNoLabel, s.text(0)) : kOk;
}

int macrocmd_ABORT(const Statement&) {
  subroutine_abort_macrofile("macrocmd_ABORT");
  return kErrAborted;
}

int macrocmd_REPEATMACRO(const Statement&) { return set_repeat(true), kOk; }
int macrocmd_RUN(const Statement& s) { return RunFunc(s.text(0)); }

// Only at its end does a macro know what its view block shall show.
int name_view_block(const Statement& s) {
  pcd start;
  if (!buf_mark(kMarkMacro)) return kOk;
  if (const int error = buf_get_mark(start)) return error;
  if (start.minor != op::kMacroStart) return kOk;
  std::string icon = s.text(0), path;
  if (icon == "?") {
    (void)GetDefIcon(D1->minor, icon, path);  // names one even when its file is missing
    icon = sep_varext(icon).base;
  }
  const std::string texts[] = {icon, s.text(1), '"' + s.text(2) + '"'};
  for (int i = 0; i < 3; ++i)
    if (const int error = varlate_put(start, i, texts[i])) return error;
  return buf_put_mark(start);
}

int macrocmd_ENDMACRO(const Statement& s) {
  if (const int error = name_view_block(s)) return error;
  if (top_frame()->outputMacro) {
    pcd end;
    if (const int error = pcd_new(end, cmd::kMacro, op::kMacroEnd, kOneShot | kFromMacro, 0))
      return error;
    if (const int error = do_pcd(end, kLearnRecord, Interpret::kRun, 0, 0)) return error;
  }
  me.at_macro_end = true;
  return kOk;
}

int macrocmd_SET(const Statement& s) { return stored(vartab_put(s.text(0), s.text(1))); }
int macrocmd_GLOBAL(const Statement& s) { return vartab_global(s.text(0), s.text(1)); }

int macrocmd_SEPARATE(const Statement& s) {
  const std::string text = s.text(2), separator = s.text(3);
  const std::size_t at = separator.empty() ? std::string::npos : text.rfind(separator[0]);
  if (const int error = stored(vartab_put(s.text(0), text.substr(0, at)))) return error;
  return stored(vartab_put(s.text(1), at == std::string::npos ? "" : text.substr(at + 1)));
}

int macrocmd_EXPANDSTR(const Statement& s) {
  constexpr int kRoom = 26;
  std::string value;
  if (const int error = CheckForAtSign(s.text(1), value, kRoom)) return error;
  return stored(vartab_put(s.text(0), value));
}

constexpr StatementRow kRows[] = {
    {"IF", "C", macrocmd_IF},
    {"ELSE", "", macrocmd_ELSE},
    {"ENDIF", ""},
    {"SWITCH", "E", macrocmd_SWITCH},
    {"CASE", "E", macrocmd_CASE, "E"},
    {"DEFAULT", ""},
    {"BREAK", "", macrocmd_BREAK},
    {"ENDSWITCH", ""},
    {"GOTO", "E", macrocmd_GOTO},
    {"ABORT", "", macrocmd_ABORT},
    {"ENDMACRO", "EEE", macrocmd_ENDMACRO},
    {"REPEATMACRO", "", macrocmd_REPEATMACRO},
    {"RUN", "E", macrocmd_RUN},
    {"SET", "WE", macrocmd_SET},
    {"GLOBAL", "WE", macrocmd_GLOBAL},
    {"SEPARATE", "WWEE", macrocmd_SEPARATE},
    {"EXPANDSTR", "WE", macrocmd_EXPANDSTR},
    {"DOUBLE", "D"},
};

}  // namespace

std::span<const StatementRow> flow_statements() { return kRows; }

}  // namespace qt7
