#include "qt7/screens/run/lines_in_force.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/gui/learn/ways/end_of_insertion.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/line_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/run/moves_in_text.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/screens/run/settings_at_jump.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {
namespace {

struct Lines {
  std::string made;   // up to the last that sets alignment or tip in a run
  std::string modes;  // those that can be repeated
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
  WhatCounts counted;
  std::vector<ProgramLine> lines;  // up to the last that sets alignment or tip in a run
};
std::optional<EndBeforeInsertion> end_before_insertion;

Lines lines_before(int64_t limit) {
  Lines lines;
  std::string behind;
  const int error = for_each_line(limit, [&](const Co& co, int effect) {
    std::string text;
    const int unreadable = command_text(co, text);
    if (effect & kSetsModes) lines.modes += text;
    if (may_make_a_value(co)) behind += text;
    if (effect & kSetsAlignment) lines.made += std::exchange(behind, {});
    return unreadable;
  });
  return error ? Lines{"?", "?"} : lines;
}

int read_lines_for_alignment_and_tip(std::vector<ProgramLine>& lines) {
  std::size_t last = 0;
  const int error = for_each_line(kBehindEnd, [&](const Co& co, int effect) {
    const bool sets = (effect & kSetsAlignment) || GetComId(co.Command) == cmd::kProbe;
    const bool reads = co.comm_opt_num == op::kFileRead || co.comm_opt_num == op::kPortRead;
    ProgramLine& line = lines.emplace_back();
    line.name = GetElementName(co.Label);
    line.may_change_them = sets || reads || (effect & kJumps);
    if (sets) last = lines.size();
    return command_text(co, line.text);
  });
  lines.resize(last);
  return error;
}

// Lines were inserted at one place, if at all, and give no new value to what the others name.
bool are_set_as_before(const std::vector<ProgramLine>& former) {
  std::vector<ProgramLine> now;
  if (read_lines_for_alignment_and_tip(now) || now.size() < former.size()) return false;
  const auto same = [](const ProgramLine& a, const ProgramLine& b) { return a.text == b.text; };
  const auto [rest, first] = std::ranges::mismatch(former, now, same);
  const auto last = now.end() - (former.end() - rest);
  const auto matters = [&former](const ProgramLine& inserted) {
    const auto has_it = [&](const ProgramLine& line) { return mentions(line.text, inserted.name); };
    return inserted.may_change_them ||
           (!inserted.name.empty() && std::ranges::any_of(former, has_it));
  };
  return std::equal(rest, former.end(), last, same) && std::none_of(first, last, matters);
}

// The alignment in force may be that of lines behind an insertion.
int leave_alignment_behind() {
  bool may_align = false;
  const int error = for_each_line(kBehindEnd, [&may_align](const Co& co, int effect) {
    may_align |= (effect & (kSetsAlignment | kJumps)) && !changes_tip(co);
    return kOk;
  });
  if (error || may_align) return error;
  if (const auto call = counted_at_call()) put_back(call->coordinates);
  if (SubLevel > 0 || !cv()->part_alignment.state) return kOk;
  leave_part_alignment();
  return the_cad_model().CadAlignState(false);
}

// The diameter of a tip isn't that of one that is chosen or qualified behind it.
int set_machine_as_above() {
  if (const int error = leave_alignment_behind()) return error;
  int64_t last_tip = -1;
  const int unread = for_each_line(kBehindEnd, [&last_tip](const Co& co, int effect) {
    if ((effect & kSetsAlignment) && changes_tip(co)) last_tip = co.CommOffset;
    return kOk;
  });
  if (unread) return unread;
  return for_each_line(kBehindEnd, [=](const Co& co, int effect) {
    const bool counts = GetComId(co.Command) != cmd::kProbe || co.CommOffset > last_tip;
    if ((effect & kSetsModes) && counts) (void)carry_out(co);
    return kOk;
  });
}

bool machine_is_set_as_above() {
  return !level().unknown && lines_before(kBehindEnd) == level().lines;
}

bool can_set_machine_as_above() {
  return for_each_line(kBehindEnd, [](const Co& co, int effect) {
           const bool is_known =
               (effect & kSetsModes) ? !names_a_value(co) : !(effect & (kSetsAlignment | kJumps));
           return is_known ? kOk : 1;
         }) == kOk;
}

// A caller that isn't being learned has run up to its call only.
void levels_were_learned(int64_t limit) {
  const int present = SubLevel;
  for (SubLevel = 0; SubLevel <= present; ++SubLevel)
    if (!level().unknown && (SubLevel == present || current_program().run_mode == kLearnMode))
      level() = {true, false, lines_before(SubLevel == present ? limit : kBehindEnd)};
  SubLevel = present;
}

int64_t call_from(int level) {
  const KeptPlace kept;
  Co call;
  read_command_before(program_level(level + 1).calling_position, call);
  return call.CommOffset;
}

}  // namespace

LinesAbove lines_above() {
  const JumpDoubts doubts = doubts_at_jump(kBehindEnd, kBehindEnd);
  if (doubts.judging) return LinesAbove::kOnlyByARun;
  if (machine_is_set_as_above())
    return doubts.others_count ? LinesAbove::kRepeatable : LinesAbove::kInForce;
  return can_set_machine_as_above() ? LinesAbove::kRepeatable : LinesAbove::kOnlyByARun;
}

int repeat_lines_above() {
  if (!machine_is_set_as_above())
    if (const int error = set_machine_as_above()) return error;
  if (const int error = take_settings_at(kBehindEnd, kBehindEnd)) return error;
  lines_were_learned();
  return kOk;
}

void insertion_begins(std::string& rest) {
  // Without one it is the run's end that is learned now.
  if (const std::string next = first_move_in(rest); !next.empty()) {
    const std::string way = has_end(rest) ? "" : way_from_end_of_program();
    rest += way;
    put_place_in_run_aside(next, !way.empty());
  }
  end_before_insertion.reset();
  std::vector<ProgramLine> lines;
  if (lines_above() == LinesAbove::kInForce && !read_lines_for_alignment_and_tip(lines))
    end_before_insertion = {what_counts(), std::move(lines)};
}

void insertion_failed() {
  take_place_in_run_back(false);
  end_before_insertion.reset();
}

void insertion_ends() {
  take_place_in_run_back();
  const auto end = std::exchange(end_before_insertion, std::nullopt);
  levels_were_learned(kBehindEnd);
  level() = {};
  if (!end || !are_set_as_before(end->lines)) return;
  put_back(end->counted);
  put_back_tip(end->counted.tip);
  const bool is_known = !doubts_at_jump(kBehindEnd, kBehindEnd).judging;
  if (is_known ? take_settings_at(kBehindEnd, kBehindEnd) : take_planes_above(kBehindEnd)) return;
  level() = {true, false, lines_before(kBehindEnd)};
  program_stands_at(kBehindEnd);
}

void lines_were_learned(int64_t limit) {
  levels_were_learned(limit);
  program_stands_at(limit);
}
void call_has_returned(int calling_level) {
  if (SubLevel != calling_level || xq.err[SubLevel]) return;
  note_end_of_run(true);
  if (level().complete) lines_were_learned();
}
int lines_stay_unknown() {
  level() = {false, true, {}};
  const int error = set_machine_as_above();
  return error ? error : take_settings_at(kBehindEnd, kBehindEnd);
}
void forget_lines_in_force() {
  std::fill(levels.begin() + SubLevel, levels.end(), Level());
  end_before_insertion.reset();
}

void run_begins_at(int64_t position) {
  end_before_insertion.reset();  // it may align another part
  first_level = SubLevel;
  const Lines above = lines_before(position), &carried_out = level().lines;
  // Behind a jump back over it, an alignment would be moved twice.
  level() = {
      carried_out.made == above.made && carried_out.modes.starts_with(above.modes), false, {}};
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
  if (at_the_end) note_end_of_run(xq.kind & kRunSubroutine);
}

}  // namespace qt7
