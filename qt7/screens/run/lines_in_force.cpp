#include "qt7/screens/run/lines_in_force.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/language/proposals.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/settings_at_call.h"
#include "qt7/interpreter/run/startup_settings.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {
namespace {

struct Lines {
  std::string made;      // up to the last that sets alignment or tip in a run
  std::string settings;  // those that can be repeated
  bool operator==(const Lines&) const = default;
};
struct Level {
  bool complete = false;  // none of the lines above the place of the run was left out
  bool unknown = false;   // the operator has learned behind lines that weren't carried out
  Lines lines;            // those that were
};
std::array<Level, kProgramLevels> levels;
int first_level = 0;  // of the present run
Level& level() { return levels[SubLevel]; }

struct ProgramLine {
  std::string text, name;
  bool may_change_them = false;  // alignment and tip
};

// At the program's end, while lines are inserted that had all been carried out before.
struct EndBeforeInsertion {
  PartCoordinates coordinates;
  TipBlock tip;
  AxisTable tolerance;
  std::vector<ProgramLine> lines;  // up to the last that sets alignment or tip in a run
};
std::optional<EndBeforeInsertion> end_before_insertion;

enum class Effect { kNone, kSets, kSetsInARun, kJumps };

bool changes_tip(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && (option->controller & option_bit::kUpdatesProbe);
}

Effect effect_of(const Co& co) {
  if (co.comm_opt_num == op::kReportFeature || co.comm_opt_num == op::kAlignSave)
    return Effect::kNone;
  switch (GetComId(co.Command)) {
    case cmd::kUnits:
    case cmd::kSetup:
    case cmd::kSystem:
    case cmd::kProbe:
    case cmd::kReport:
      return Effect::kSets;
    case cmd::kA321:
      return co.comm_opt_num == op::kA321Execute ? Effect::kSetsInARun : Effect::kNone;
    case cmd::kAlign:
    case cmd::kCompensate:
    case cmd::kTool:
    case cmd::kControl:
    case cmd::kListing:
    case cmd::kAxisnominal:
    case cmd::kTolrange:
      return Effect::kSetsInARun;
    case cmd::kBranch:
    case cmd::kGoto:
    case cmd::kWhen:
      return Effect::kJumps;
  }
  const bool calls = co.comm_opt_num == op::kExecSubroutine;
  return changes_tip(co) || calls ? Effect::kSetsInARun : Effect::kNone;
}

bool states_nominals(const Co& co) {
  return co.comm_opt_num == op::kReportNominal || co.comm_opt_num == op::kReportNomaxes;
}

class KeptPlace {
 public:
  KeptPlace() { known_ = GetPosRTL(kCommandSection, false, position_) == kOk; }
  ~KeptPlace() {
    if (known_) (void)SetPosRTL(kCommandSection, position_);
    ResetTotalLines(lines_);
  }
  KeptPlace(const KeptPlace&) = delete;

 private:
  const int lines_ = TotalLines(false);
  int64_t position_ = 0;
  bool known_ = false;
};

// Those of the current program before `limit` and its first end.
template <typename Use>
int for_each_line(int64_t limit, Use use) {
  const KeptPlace kept;
  if (const int error = SetPosRTL(kCommandSection, 0)) return error;
  for (Co co; ReadCoRTL(co) && co.CommOffset < limit && !is_end_command(co.comm_opt_num);)
    if (const int error = use(co, effect_of(co))) return error;
  return ReadErrorRTL();
}
template <typename Use>
int for_each_setting(int64_t limit, Use use) {
  return for_each_line(limit, [&use](const Co& co, Effect effect) {
    return effect == Effect::kNone ? kOk : use(co, effect);
  });
}

// What an alignment comes from, though a later line doesn't name it.
bool may_make_a_value(const Co& co) {
  const bool moves_probe =
      co.comm_opt_num == op::kMoveProbe || co.comm_opt_num == op::kMoveRelative;
  return !moves_probe && co.comm_opt_num != op::kComment && GetComId(co.Command) != cmd::kReport;
}

// It may have another one by now.
bool names_a_value(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  for (int i = 0; option && i < std::min<int>(option->argument_count, kMaxArguments); ++i) {
    const ArgRec* argument = GetArgRec(option->arguments[i]);
    if (argument && proposal::is_number_type(argument->type) && given(co, i) &&
        !co.ar[i].arg.empty() && !parse_number(co.ar[i].arg))
      return true;
  }
  return false;
}

Lines lines_before(int64_t limit) {
  Lines lines;
  std::string behind;
  const int error = for_each_line(limit, [&](const Co& co, Effect effect) {
    std::string text;
    const int unreadable = command_text(co, text);
    if (effect == Effect::kSets) lines.settings += text;
    if (may_make_a_value(co)) behind += text;
    if (effect == Effect::kSetsInARun) lines.made += std::exchange(behind, {});
    return unreadable;
  });
  return error ? Lines{"?", "?"} : lines;
}

int read_lines_for_alignment_and_tip(std::vector<ProgramLine>& lines) {
  std::size_t last = 0;
  const int error = for_each_line(kBehindEnd, [&](const Co& co, Effect effect) {
    const bool sets = effect == Effect::kSetsInARun || GetComId(co.Command) == cmd::kProbe;
    const bool reads = co.comm_opt_num == op::kFileRead || co.comm_opt_num == op::kPortRead;
    ProgramLine& line = lines.emplace_back();
    line.name = GetElementName(co.Label);
    line.may_change_them = sets || reads || effect == Effect::kJumps;
    if (sets) last = lines.size();
    return command_text(co, line.text);
  });
  lines.resize(last);
  return error;
}

bool has_word(std::string_view text, std::string_view word) {
  const auto is_letter = [text](std::size_t at) {
    return at < text.size() &&
           (std::isalnum(static_cast<unsigned char>(text[at])) || text[at] == '_');
  };
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
    if (!is_letter(at - 1) && !is_letter(at + word.size())) return true;
  return false;
}

// Lines were inserted at one place, if at all, and give no new value to what the others name.
bool are_set_as_before(const std::vector<ProgramLine>& former) {
  std::vector<ProgramLine> now;
  if (read_lines_for_alignment_and_tip(now) || now.size() < former.size()) return false;
  const auto same = [](const ProgramLine& a, const ProgramLine& b) { return a.text == b.text; };
  const auto [rest, first] = std::ranges::mismatch(former, now, same);
  const auto last = now.end() - (former.end() - rest);
  const auto matters = [&former](const ProgramLine& inserted) {
    const auto has_it = [&](const ProgramLine& line) { return has_word(line.text, inserted.name); };
    return inserted.may_change_them ||
           (!inserted.name.empty() && std::ranges::any_of(former, has_it));
  };
  return std::equal(rest, former.end(), last, same) && std::none_of(first, last, matters);
}

int carry_out(Co co) {
  if (const int error = CheckArguments(co, 0)) return error;
  const Handler handler = FindFunc(co);
  return handler ? handler(co, 0) : kErrNoHandler;
}

int use_configured_units() {
  for (const int code : {int{cmd::kUnits}, int{op::kUnitsAngle}}) {
    Co co;
    if (!GetCurrentSettings(co, code)) return kErrNoHandler;
    if (const int error = carry_out(co)) return error;
  }
  return kOk;
}

bool level_begins_in_inches() {
  return SubLevel == 0 ? IntConf(setting::kInch) : inch_outside(SubLevel);
}

// Of those of angles in a subroutine nobody knows any more.
int use_units_at_start() {
  return SubLevel == 0 ? use_configured_units() : count_lengths_in(level_begins_in_inches());
}

// A subroutine is judged by what its caller has set.
int use_settings_at_start() {
  if (const SettingsAtCall* call = settings_at_call())
    Tolerance = call->tolerance;
  else if (SubLevel == 0)
    Tolerance = {.values = {}, .stdplane = 0, .lower_sign = Tolerance.lower_sign, .bonus = 0};
  if (const int error = UpdateStdPlane(Tolerance.stdplane)) return error;
  if (SubLevel == 0) Misc.msystem = 0;
  return use_units_at_start();
}

// Some may need features that aren't there.
enum class Values { kAllNeeded, kOnlyUnitsNeeded };

// The diameter of a tip isn't that of one that is chosen or qualified behind it.
int take_settings_above(Values values) {
  if (const int error = use_settings_at_start()) return error;
  int64_t last_tip = -1;
  const int unread = for_each_setting(kBehindEnd, [&last_tip](const Co& co, Effect effect) {
    if (effect == Effect::kSetsInARun && changes_tip(co)) last_tip = co.CommOffset;
    return kOk;
  });
  if (unread) return unread;
  return for_each_setting(kBehindEnd, [=](const Co& co, Effect effect) {
    const int command = GetComId(co.Command);
    const bool counts =
        effect == Effect::kSets && (command != cmd::kProbe || co.CommOffset > last_tip);
    const int error = counts ? carry_out(co) : kOk;
    return values == Values::kAllNeeded || command == cmd::kUnits ? error : kOk;
  });
}

// What a called subroutine sets, and what is jumped over, only a run knows.
bool settings_follow_the_text(int64_t limit = kBehindEnd) {
  const int no = for_each_setting(limit, [](const Co& co, Effect effect) {
    const int command = GetComId(co.Command);
    const bool is_known = effect == Effect::kSets
                              ? !names_a_value(co)
                              : effect == Effect::kSetsInARun &&
                                    co.comm_opt_num != op::kExecSubroutine &&
                                    command != cmd::kAxisnominal && command != cmd::kTolrange;
    return is_known ? kOk : 1;
  });
  return no == kOk;
}

// The alignment in force may be that of lines behind an insertion.
int leave_alignment_behind() {
  bool may_align = false;
  const int error = for_each_setting(kBehindEnd, [&may_align](const Co& co, Effect effect) {
    may_align |= effect != Effect::kSets && !changes_tip(co);
    return kOk;
  });
  if (error || may_align) return error;
  if (const SettingsAtCall* call = settings_at_call()) put_back(call->coordinates);
  if (SubLevel > 0 || !cv()->part_alignment.state) return kOk;
  leave_part_alignment();
  return the_cad_model().CadAlignState(false);
}

int64_t call_from(int level) {
  const KeptPlace kept;
  Co call;
  read_command_before(program_level(level + 1).calling_position, call);
  return call.CommOffset;
}

}  // namespace

LinesAbove lines_above() {
  const Lines above = lines_before(kBehindEnd);
  const auto& [complete, unknown, carried_out] = level();
  if (above == carried_out && !unknown) return LinesAbove::kInForce;
  return above.made.empty() && settings_follow_the_text() ? LinesAbove::kRepeatable
                                                          : LinesAbove::kOnlyByARun;
}

int repeat_lines_above() {
  if (const int error = leave_alignment_behind()) return error;
  const int result = take_settings_above(Values::kAllNeeded);
  if (!result) lines_were_learned();
  return result;
}

void insertion_begins() {
  end_before_insertion.reset();
  std::vector<ProgramLine> lines;
  if (lines_above() == LinesAbove::kInForce && !read_lines_for_alignment_and_tip(lines))
    end_before_insertion = {present_coordinates(), cv()->tip, Tolerance, std::move(lines)};
}

void insertion_ends() {
  const auto end = std::exchange(end_before_insertion, std::nullopt);
  level() = {};
  if (!end || !are_set_as_before(end->lines)) return;
  put_back(end->coordinates);
  put_back_tip(end->tip);
  if (!settings_follow_the_text()) {
    Tolerance = end->tolerance;
    (void)UpdateStdPlane(Tolerance.stdplane);
  } else if (take_settings_above(Values::kOnlyUnitsNeeded)) {
    return;
  }
  if (take_work_plane_above(kBehindEnd) == kOk) level() = {true, false, lines_before(kBehindEnd)};
}

// A caller that isn't being learned has run up to its call only.
void lines_were_learned(int64_t limit) {
  const int present = SubLevel;
  for (SubLevel = 0; SubLevel <= present; ++SubLevel)
    if (!level().unknown && (SubLevel == present || current_program().run_mode == kLearnMode))
      level() = {true, false, lines_before(SubLevel == present ? limit : kBehindEnd)};
  SubLevel = present;
}
void call_has_returned(int calling_level) {
  if (SubLevel == calling_level && level().complete && xq.err[SubLevel] == 0) lines_were_learned();
}
int lines_stay_unknown() {
  level() = {false, true, {}};
  if (const int error = leave_alignment_behind()) return error;
  return take_settings_above(Values::kOnlyUnitsNeeded);
}
void forget_lines_in_force() {
  std::fill(levels.begin() + SubLevel, levels.end(), Level());
  end_before_insertion.reset();
}

int count_lengths_in(bool inches) {
  Co co;
  InitNewCo(co, cmd::kUnits, inches ? op::kUnitsInch : op::kUnitsMm, 0);
  return carry_out(co);
}

int take_work_plane_above(int64_t position) {
  std::string text;
  const int error = for_each_line(position, [&text](const Co& co, Effect) {
    std::string line;
    const int unreadable = command_text(co, line);
    text += line;
    return unreadable;
  });
  if (error) return error;
  const std::string plane = work_plane_behind(text);
  if (!plane.empty()) (void)WorkPlane(plane);  // perhaps its line hasn't run
  return kOk;
}

int take_units_above(int64_t position) {
  if (const int error = use_units_at_start()) return error;
  return for_each_setting(position, [](const Co& co, Effect) {
    return GetComId(co.Command) == cmd::kUnits ? carry_out(co) : kOk;
  });
}

int judge_as_at(int64_t position) {
  if (const JudgedBy* then = ran_judged_by(position)) {
    const bool found = WorkPlane(then->work_plane) == kOk;  // else it stays
    if (found && dot(Vec3(Misc.refpl.ijk), then->normal) < 0)
      (void)WorkPlane('-' + then->work_plane);
    Tolerance = then->nominals;
    return UpdateStdPlane(Tolerance.stdplane);
  }
  if (!settings_follow_the_text(position)) return kOk;
  if (const int error = take_work_plane_above(position)) return error;
  const int32_t system = Misc.msystem, standard_plane = Tolerance.stdplane;
  const PartCoordinates coordinates = present_coordinates();
  if (const int error = use_settings_at_start()) return error;
  Misc.msystem = system;
  const int error = for_each_setting(position, [](const Co& co, Effect) {
    const bool counts = GetComId(co.Command) == cmd::kUnits || states_nominals(co);
    return counts ? carry_out(co) : kOk;
  });
  put_back(coordinates);
  Tolerance.stdplane = standard_plane;
  return error ? error : UpdateStdPlane(standard_plane);
}

bool counts_inches_at(int64_t goal, int64_t stopped_at) {
  if (goal == stopped_at) return cv()->inch;
  if (const auto ran = ran_in_inches(goal)) return *ran;  // a subroutine may have set it
  if (!settings_between(stopped_at, goal).units) return cv()->inch;
  bool inch = level_begins_in_inches();
  const int error = for_each_setting(goal, [&inch](const Co& co, Effect) {
    if (co.comm_opt_num == op::kUnitsInch) inch = true;
    if (co.comm_opt_num == op::kUnitsMm) inch = false;
    return kOk;
  });
  return error ? cv()->inch : inch;
}

PassedOver settings_between(int64_t one, int64_t other) {
  PassedOver passed;
  const auto [first, last] = std::minmax(one, other);
  const int error = for_each_setting(last, [&](const Co& co, Effect effect) {
    if (co.CommOffset < first) return kOk;
    passed.units |= GetComId(co.Command) == cmd::kUnits;
    passed.alignment_or_tip |= effect == Effect::kSetsInARun;
    return kOk;
  });
  return error ? PassedOver{} : passed;
}

void run_begins_at(int64_t position) {
  end_before_insertion.reset();  // it may align another part
  first_level = SubLevel;
  const Lines above = lines_before(position), &carried_out = level().lines;
  // Behind a jump back over it, an alignment would be moved twice.
  level() = {carried_out.made == above.made && carried_out.settings.starts_with(above.settings),
             false,
             {}};
}

void run_has_stopped(int64_t position, bool at_the_end) {
  // The run has gone back to callers.
  for (int left = first_level; left > SubLevel; --left)
    levels[left - 1].complete &= levels[left].complete;
  // It has entered these subroutines at their start.
  for (int entered = first_level + 1; entered <= SubLevel; ++entered)
    levels[entered] = {true, false, {}};
  const int present = SubLevel;
  for (SubLevel = std::min(first_level, present); SubLevel < present; ++SubLevel)
    if (level().complete) level().lines = lines_before(call_from(SubLevel));
  if (level().complete) level().lines = lines_before(at_the_end ? kBehindEnd : position);
}

}  // namespace qt7
