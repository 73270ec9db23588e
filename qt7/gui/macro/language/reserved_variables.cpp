#include "qt7/gui/macro/language/reserved_variables.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/macro/macro_screens.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/output.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestMacroName = 14;

using Text = std::string;
using Value = std::string_view;

struct Reserved {
  int (*get)(Text&) = nullptr;  // both: 0 or an error
  int (*put)(Value) = nullptr;
};

int give(Text& to, Value value) { return to = value, kOk; }
int give_flag(Text& to, bool on) { return give(to, on ? "TRUE" : "FALSE"); }
int set_flag(bool& flag, Value value) { return flag = !value.empty() && value != "FALSE", kOk; }
int ignore(Value) { return kOk; }

int plane() { return std::clamp(Tolerance.stdplane, 0, 2); }
int give_axis(Text& to, Value letters) { return give(to, letters[plane()] + Text("AXIS")); }

template <bool MacroFrame::*flag>
Reserved frame_flag() {
  return {[](Text& to) { return give_flag(to, top_frame() && top_frame()->*flag); },
          [](Value value) { return top_frame() ? set_flag(top_frame()->*flag, value) : kOk; }};
}

template <MacroButton ScreenValues::*button>
int set_button(Value value) {
  return (screen_values().*button).set(value);
}
template <int number>
int set_scan_button(Value value) {
  return screen_values().SCAN[number - 1].set(value);
}

int give_program_text(Text& to) {
  if (const int error = BuildAscii()) return error;
  return give(to, GetNameRTL(-1));
}

int give_angle_unit(Text& to) {
  enum { kDegrees = 1, kDegreesMinutesSeconds };
  const int format = cv()->angle_format;
  return give(to, format == kDegrees                 ? "DEGREES"
                  : format == kDegreesMinutesSeconds ? "DMS"
                                                     : "RADIANS");
}

int give_mode(Text& to) {
  return give(to, !Misc.manordcc ? "MANUAL" : Misc.autostate == 1 ? "DCC_ON" : "DCC_OFF");
}

int give_has_printer(Text& to) {
  constexpr int kPrinters = 3;
  bool has_printer = false;
  for (int printer = 0; printer < kPrinters; ++printer)
    has_printer |= the_output().PrintsText(printer);
  return give_flag(to, has_printer);
}

int give_choices(Text& to) {
  Names names;
  if (const int error = RVRecallMany(names)) return error;
  return give(to, text_of(names));
}

int set_menu_mode(Value value) {
  if (value == "POWER" || value == "ICON") the_macro_screens().menuab_set(value == "POWER");
  return kOk;
}

int set_form_value(Value value) {
  if (!StrIsNum(value)) return error_about(kErrTextForNumber, value);
  form_error_limit = std::atof(Text(value).c_str());
  return kOk;
}

int set_alignment_file(Value value) {
  if (value.size() > AlignInfo.file_name.capacity()) return error_about(kErrTooLong, value);
  AlignInfo.file_name = value;
  return kOk;
}

int set_learn_macro(Value value) {
  if (value.size() > kLongestMacroName) return error_about(kErrTooLong, value);
  return give(screen_values().learn_macro, value);
}

int recall_features(Value list) {
  Names names;
  while (!list.empty()) {
    names.emplace_back(list.substr(0, list.find(',')));
    list.remove_prefix(std::min(names.back().size() + 1, list.size()));
  }
  return stored(the_learn_screens().meas_recall_features(names));
}

const Reserved* find_reserved(std::string_view name) {
  static const std::unordered_map<std::string_view, Reserved> resv = {
      {"NULL", {[](Text& to) { return give(to, ""); }}},
      {"UNITS", {[](Text& to) { return give(to, cv()->inch ? "ENGLISH" : "METRIC"); }}},
      {"ANGLES", {give_angle_unit}},
      {"STD_PLANE", {[](Text& to) { return give(to, StandList[plane()].name); }}},
      {"LEVEL_PLANE", {[](Text& to) { return give(to, Misc.level); }}},
      {"LAST_PLANE", {[](Text& to) { return give(to, Misc.refpl.name); }}},
      {"REF_LENGTH", {[](Text& to) { return give(to, screen_values().reference_length); }, ignore}},
      {"MAJOR_AXIS", {[](Text& to) { return give_axis(to, "XYZ"); }}},
      {"MINOR_AXIS", {[](Text& to) { return give_axis(to, "YZX"); }}},
      {"THIRD_AXIS", {[](Text& to) { return give_axis(to, "ZXY"); }}},
      {"LLF", {give_program_text}},
      {"LATE_REPORTS", {[](Text& to) { return give_flag(to, reports_follow_summary()); }}},
      {"PART_NAME", {[](Text& to) { return give(to, current_part()); }}},
      {"LEARN_MORE",
       {[](Text& to) { return give_flag(to, screen_values().learn_more); },
        [](Value value) { return set_flag(screen_values().learn_more, value); }}},
      {"WRIST", {[](Text& to) { return give_flag(to, HW.bWrist); }}},
      {"TABLE", {[](Text& to) { return give_flag(to, HW.bTable); }}},
      {"HAS_PRINTER", {give_has_printer}},
      {"MACHINE", {[](Text& to) { return give(to, CanDoDCC('X') == 0 ? "DCC" : "MANUAL"); }}},
      {"XMORE",
       {[](Text& to) { return give_flag(to, the_macro_screens().more_hits_in_run()); },
        [](Value value) { return set_flag(the_macro_screens().more_hits_in_run(), value); }}},
      {"XSTOP",
       {[](Text& to) { return give_flag(to, the_macro_screens().stop_in_run()); },
        [](Value value) { return set_flag(the_macro_screens().stop_in_run(), value); }}},
      {"INPUT_CONFIRM", frame_flag<&MacroFrame::inputConfirm>()},
      {"INPUT_TITLE",
       {[](Text& to) { return give(to, MI.title); },
        [](Value value) { return give(MI.title, StripQuote(value)); }}},
      {"MENUAB", {[](Text& to) { return give(to, MN_by_name ? "POWER" : "ICON"); }, set_menu_mode}},
      {"DEBUG",
       {[](Text& to) { return give(to, std::to_string(debuglevel)); },
        [](Value value) { return debug_set(Text(value).c_str()); }}},
      {"FORM_ERROR", {[](Text& to) { return give_flag(to, FM_bError); }, ignore}},
      {"FORM_VALUE",
       {[](Text& to) { return give(to, format_text("%f", form_error_limit)); }, set_form_value}},
      {"MODE", {give_mode}},
      {"MSYSTEM", {[](Text& to) { return give(to, Misc.msystem ? "3D" : "2D"); }}},
      {"ALIGNMENT_FILE",
       {[](Text& to) { return give(to, AlignInfo.file_name); }, set_alignment_file}},
      {"MEAS_TITLE",
       {[](Text& to) { return give(to, EE.title); },
        [](Value value) { return give(EE.title, StripQuote(value)); }}},
      {"RECALL_FEATURE", {nullptr, recall_features}},
      {"RECALL_MANY", {give_choices, ignore}},
      {"HELP",
       {[](Text& to) { return give(to, current_help()); },
        [](Value value) { return set_help(value), int{kOk}; }}},
      {"MEAS_TIP", {nullptr, set_button<&ScreenValues::MEAS_TIP>}},
      {"MEAS_MOVE", {nullptr, set_button<&ScreenValues::MEAS_MOVE>}},
      {"MEAS_RECALL", {nullptr, set_button<&ScreenValues::MEAS_RECALL>}},
      {"MEAS_SUBS", {nullptr, set_button<&ScreenValues::MEAS_SUBS>}},
      {"MEAS_HIT", {nullptr, set_button<&ScreenValues::MEAS_HIT>}},
      {"LEARN", {[](Text& to) { return give(to, screen_values().learn_macro); }, set_learn_macro}},
      {"SCAN_1", {nullptr, set_scan_button<1>}},
      {"SCAN_2", {nullptr, set_scan_button<2>}},
      {"SCAN_3", {nullptr, set_scan_button<3>}},
      {"SCAN_4", {nullptr, set_scan_button<4>}},
      {"SCAN_5", {nullptr, set_scan_button<5>}},
      {"STOP_ENDMACRO", frame_flag<&MacroFrame::ends_at_macro_end>()}};
  const auto found = resv.find(name);
  return found == resv.end() ? nullptr : &found->second;
}

// The spelling under which part programs know the name; empty when they don't.
std::string program_name(std::string_view name, std::string& value) {
  if (const std::size_t bar = name.find('_', 1); bar != std::string_view::npos) {
    std::string with_point(name);
    with_point[bar] = '.';
    if (GetLLFReserved(with_point, value) == kOk) return with_point;
  }
  return GetLLFReserved(name, value) == kOk ? std::string(name) : "";
}

}  // namespace

ScreenValues& screen_values() {
  static ScreenValues values;
  return values;
}

bool IsLLFReserved(std::string_view name, std::string& value) {
  return !program_name(name, value).empty();
}

std::optional<double> reserved_number(std::string_view name) {
  std::string text;
  const std::string known = program_name(name, text);
  double number = 0;
  if (known.empty() || !StrIsNum(text) || expr(known, number)) return {};
  return number;
}

int resv_get(std::string_view name, std::string& value) {
  if (IsLLFReserved(name, value)) return 1;
  const Reserved* row = find_reserved(name);
  if (!row) return 0;
  const int error = row->get ? row->get(value) : kErrVariableUnreadable;
  return error ? error : 1;
}

int resv_put(std::string_view name, std::string_view value) {
  const Reserved* row = find_reserved(name);
  if (!row) return 0;
  const int error = row->put ? row->put(value) : error_about(kErrVariableReadOnly, name);
  return error ? error : 1;
}

bool isresv(std::string_view word) {
  std::string value;
  return word.starts_with('%') &&
         (find_reserved(word.substr(1)) || IsLLFReserved(word.substr(1), value));
}

}  // namespace qt7
