#include "qt7/gui/macro/language/program_lines.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/functions.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/roles/argument_defaults.h"

namespace qt7 {
namespace {

constexpr uint32_t kForScreen = kFromMacro | kMacroArgument;

// The line as it is written, with its variables.
struct ParsedLine {
  pcd Dm;
  int given = 0;  // arguments that the line has, the label among them
};

bool exclusive() { return excl & 1; }

// While a screen owns the learn record, its buttons' macros have another one.
pcd& target_record() {
  static pcd D2;
  return exclusive() ? D2 : *D1;
}

int parse(const std::string& line) {
  gm->line = line;
  return TestFatal(GuiInter(kParseLine));
}

// Up to the brace that closes the text.
int macro_find_continuation() {
  int result = kErrAwaitsMoreLines;
  while (result == kErrAwaitsMoreLines) {
    const char* line = bline_next(top_frame()->lines.get());
    if (!line) result = kErrNoClosingBrace;
    if (line)
      result = std::string_view(line).size() > kLongestMacroLine ? kErrTooLong : parse(line);
  }
  if (result) ResetContinuation();
  return result;
}

int macro_parse(const std::string& line, ParsedLine& parsed) {
  int result = parse(line);
  if (result == kErrAwaitsMoreLines) result = macro_find_continuation();
  if (result) return result;
  pcd& Dm = parsed.Dm;
  const Co& co = gm->co;
  if ((result = macro_new(Dm, gm->result, co.comm_opt_num, kParsedMacro, kAllArguments)) ||
      (result = macro_cocpy(Dm, co, kOk)) || (result = put_jump_label(Dm, co.Label)))
    return result;
  parsed.given = IsCmdInDB(Dm.minor) ? first_argument(Dm) + co.num_args_act : Dm.nargs;
  if (Dm.argtext < 0 || co.NumLines == 0) return kOk;
  std::string text;
  if ((result = ReadTextBufferRTL(co, text))) return result;
  if (text.ends_with(" \n")) text.resize(text.size() - 2);  // the place of the closing brace
  return buf_save_text(Dm, Dm.argtext, text);
}

bool is_one_variable(std::string_view text) {
  return is_variable(text) && text.find_first_of(" +-*/^()[]<>=?:&|") == std::string_view::npos;
}

int put_value(pcd& target, int i, const std::string& value) {
  if (field_type(target, i) == 'Q') return put_slot_text(target, i, bind_qstr(value));
  if (const int error = check_one_argument(value)) return error;
  return put_slot_text(target, i, value);
}

// %%NAME inside a longer text is read now, %NAME when the macro's commands are written.
int read_present_values(std::string& text, bool is_prose = false) {
  if (text.starts_with('"')) return kOk;
  for (std::size_t at = 0; (at = text.find("%%", at)) != text.npos;) {
    const std::size_t end = text.find_first_of(" \t+-*/^()[]!,<>=?:&|%", at + 2);
    const std::string name = upper(text.substr(at, end - at));
    std::string value;
    if (name.size() > 2 && vartab_get(name, value) == kOk) {
      if (const int error = is_prose ? kOk : check_one_argument(value)) return error;
      text.replace(at, name.size(), value);
      at += value.size();
    } else {
      at += name.size();
    }
  }
  return kOk;
}

// %NAME stays a reference until the macro's commands are written. What is reserved, written %%NAME
// or stands for a quoted text gives its value now.
int copy_argument(pcd& target, int i, std::string text) {
  if (!is_one_variable(text)) {
    const bool is_prose = target.minor == op::kComment || target.minor == op::kTextAssignment;
    if (const int error = read_present_values(text, is_prose)) return error;
    return put_slot_text(target, i, text);
  }
  if (isresv(text) || text.starts_with("%%") || field_type(target, i) == 'Q')
    return put_value(target, i, vartab_map(text));
  if (const int error = vartab_declare(text)) return error;
  return put_slot_text(target, i, text);
}

// The screen shows the text or the number that an argument comes to.
int macro_expandtolowest(pcd& target, int i) {
  const std::string text = bind_exp(slot_text(target, i));
  if (text.empty() || text.starts_with('"')) return put_slot_text(target, i, text);
  const auto [name, extension] = sep_varext(text);
  if (std::string value; FindStringFeature(name, extension.substr(!extension.empty()), value) == 0)
    return put_value(target, i, value);
  if (const int error = put_value(target, i, text)) return error;
  double number = 0;
  return expr(text, number) ? kOk : varlate_fputTrail0s(target, i, number);
}

// A label that is left out, or whose variable is empty, gets the next default name.
int copy_label(pcd& target, const pcd& source) {
  std::string label(is_labelled(source) ? slot_text(source, 0) : "");
  if (label.empty()) return slot_text(target, 0).empty() ? stored(pcd_deflabel(target)) : kOk;
  if (const int error = is_one_variable(label) ? kOk : read_present_values(label)) return error;
  if (!is_one_variable(label)) {  // perhaps one of a series: %NAME[2] or NAME[%I]
    const std::string name = bind_exp(label);
    return is_variable(name) ? error_about(kErrLabelCharacter, name) : put_value(target, 0, name);
  }
  std::string name = vartab_map(label);
  if (sep_varext(name).base.empty()) {
    const bool point_or_circle = source.minor == op::kMacroPointCircle;
    if (const int error = macro_deflabel((point_or_circle ? source : target).minor, label, name))
      return error;
  }
  if (isresv(label) || label.starts_with("%%")) return put_value(target, 0, name);
  if (const int error = vartab_putlabel(label, name)) return error;
  return put_slot_text(target, 0, label);
}

int copy_jump_label(pcd& target, const pcd& source) {
  std::string label(jump_label(source));
  if (const int error = is_one_variable(label) ? kOk : read_present_values(label)) return error;
  return put_jump_label(target, is_one_variable(label) ? vartab_map(label) : bind_exp(label));
}

// An alignment without an order of axes follows the standard plane.
void macro_hardcodedargs(pcd& target) {
  constexpr int kOrder = 3;
  if (target.minor != op::kAlignPart && target.minor != op::kCadmanAlign) return;
  if (varlate_get(target, kOrder).empty())
    set_slot_text(target, kOrder,
                  Tolerance.stdplane == 1   ? "YZX"
                  : Tolerance.stdplane == 2 ? "ZXY"
                                            : "XYZ");
}

int copy_text_block(pcd& target, const pcd& source) {
  std::string text;
  if (const int error = buf_get_text(source, source.argtext, text)) return error;
  return buf_save_text(target, target.argtext, text);
}

int macro_argscpy(pcd& target, const ParsedLine& source, uint32_t type) {
  const pcd& Dm = source.Dm;
  const bool for_screen = type & kMacroArgument;
  const int state = state_with_arguments(Dm.minor, source.given - first_argument(Dm)) |
                    (for_screen ? kWithDefaults : 0);
  int error = pcd_new(target, Dm.major, Dm.minor, type, state);
  if (!error) error = is_labelled(target) ? copy_label(target, Dm) : copy_jump_label(target, Dm);
  const OptionFields option = fields_of(target);
  for (int i = first_argument(target); i < target.nargs && !error; ++i) {
    if (!in_use(target, i)) continue;
    if (i >= source.given) {
      if (std::string text; the_argument_defaults().ArgDefault(option.fields[i].id, text) == 0)
        set_slot_text(target, i, text);
    } else if (i == target.argtext) {
      error = copy_text_block(target, Dm);
    } else {
      error = copy_argument(target, i, std::string(slot_text(Dm, i)));
      if (!error && for_screen) error = macro_expandtolowest(target, i);
    }
  }
  macro_hardcodedargs(target);
  return error;
}

int do_macro(pcd& target, const ParsedLine& source) {
  if (const int error = macro_argscpy(target, source, kOneShot | kFromMacro)) return error;
  MacroFrame& frame = *top_frame();
  if (target.minor == op::kMacroIcon) frame.newIcon = false;
  me.at_macro_end = target.minor == op::kMacroEnd;
  const InBuffer buffer = frame.outputMacro ? InBuffer::kInsert : InBuffer::kNothing;
  return do_pcd(target, {ValuesFrom::kRecord, buffer, OnScreen::kUpdate}, Interpret::kRun, 0, 0);
}

int do_llf(pcd& target, const ParsedLine& source) {
  if (const int error = macro_argscpy(target, source, kOneShot | kFromMacro | kMacroLine))
    return error;
  const bool asks = moves_at_ok(target) && std::exchange(me.answered_by_escape, false);
  if (IsCmdInDB(target.minor)) return arg_entry(target, ARG_MACRO, asks ? "manage" : "ok");
  return do_pcd(target, kLearnRecord, Interpret::kRun, 0, 0);
}

int do_macro_element(pcd& target, const ParsedLine& source) {
  if (exclusive()) return kErrFeatureOpen;
  if (const int error = macro_argscpy(target, source, kFromMacro)) return error;
  const int checked = do_pcd(target, {}, Interpret::kCheckWithGaps, 0, 0);
  // An automatic pattern may need a value that neither the macro nor a default gives.
  if (checked == kErrAutoArgumentEmpty) return arg_entry(target, ARG_MACRO, "manage");
  if (checked) return checked;
  if (const int result = the_learn_screens().meas_entry("do_macro_element"); result < 0)
    return result;
  return arg_entry(target, ARG_MACRO, "ok");
}

int do_macro_report(pcd& target, const ParsedLine& source) {
  if (exclusive()) return kErrFeatureOpen;
  if (const int error = macro_argscpy(target, source, kFromMacro)) return error;
  return the_learn_screens().res_entry(target);
}

bool is_element(int32_t code) {
  constexpr int32_t kElements[] = {op::kMacroStdPlane, op::kMacroNewTip, op::kMacroTaper,
                                   op::kMacroLocate, op::kMacroPointCircle};
  int command = 0;
  return std::ranges::count(kElements, code) || IsMacroAMeasuredFeature(command, code);
}

int open_screen(const std::string& line, bool with_values) {
  ParsedLine source;
  if (const int error = macro_parse(line, source)) return error;
  if (!IsCmdInDB(source.Dm.minor)) return kErrNoProgramCommand;
  pcd& target = target_record();
  const int error = with_values ? macro_argscpy(target, source, kForScreen)
                                : pcd_new(target, source.Dm.major, source.Dm.minor, kForScreen,
                                          kUnderControl | kWithDefaults);
  return error ? error : arg_entry(target, ARG_MACRO, "manage");
}

}  // namespace

int macro_dollf(const std::string& line) {
  ParsedLine source;
  if (const int error = macro_parse(line, source)) return error;
  const int32_t code = source.Dm.minor;
  if (code == op::kMacroRefLength) {
    screen_values().reference_length_on = true;
    return screen_values().reference_length.clear(), kOk;
  }
  // What the macro has learned so far belongs to the calling program.
  if (code == op::kSubroutineStart || code == op::kA321Start)
    if (const int error = flush_macrofile("macro_dollf")) return error;
  if (code >= op::kMacroStart && code <= op::kMacroArrow) return do_macro(target_record(), source);
  if (code == op::kMacroReport) return do_macro_report(target_record(), source);
  return (is_element(code) ? do_macro_element : do_llf)(target_record(), source);
}

int macro_doargument(const std::string& line) { return open_screen(line, false); }
int macro_doargumentcpy(const std::string& line) { return open_screen(line, true); }

}  // namespace qt7
