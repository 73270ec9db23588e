#include "qt7/interpreter/run/begun_lines.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>
#include <vector>

#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/line_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

using Counted = std::shared_ptr<const WhatCounts>;

struct Level {
  Counted at_start;
  bool is_learned = false;            // from its start on
  std::vector<BegunLine> lines = {};  // by position
  int64_t features_stand_to = 0;
  std::vector<BegunLine> replaced = {};  // by the last line that began otherwise
  int32_t replaced_by = 0;               // vtalk.command
};
std::array<Level, kProgramLevels + 1> levels;
Level& level() { return levels[SubLevel]; }

Counted present;         // most lines leave it, and share a copy
bool may_differ = true;  // from that

bool changes_nothing(const Co& co) {
  constexpr int32_t kCodes[] = {
      op::kNumberAssignment, op::kTextAssignment, op::kComment, op::kGoto,         op::kBranchTest,
      op::kBranchText,       op::kLoopStart,      op::kLoopEnd, op::kLoopContinue, op::kLoopExit};
  return std::ranges::count(kCodes, co.comm_opt_num) != 0;
}

const Counted& counted_now() {
  if (std::exchange(may_differ, false) && !(present && judges_as_now(*present)))
    present = std::make_shared<const WhatCounts>(what_counts());
  return present;
}

void note(int64_t position) {
  std::vector<BegunLine>& lines = level().lines;
  const auto place = !lines.empty() && lines.back().position < position
                         ? lines.end()
                         : std::ranges::lower_bound(lines, position, {}, &BegunLine::position);
  const Counted& counted = counted_now();
  const bool as_before = place != lines.end() && place->position == position &&
                         (place->counted == counted || judges_as_now(*place->counted));
  if (as_before) {
    place->reported = the_statistics().reported();
  } else {
    if (place != lines.end()) {
      level().replaced.assign(place, lines.end());
      level().replaced_by = vtalk.command;
      lines.erase(place, lines.end());
    }
    lines.push_back({position, counted, the_statistics().reported()});
  }
  level().features_stand_to = lines.back().position;
}

int64_t program_end() {
  const KeptPlace kept;
  int64_t end = 0;
  return GetPosRTL(kCommandSection, true, end) ? 0 : end;
}

struct StoredLine {
  int64_t position;
  std::string text;  // empty: the program's end
  bool makes_value;
  int64_t turns_from;  // the start of the outermost loop around it; else its own position
};
std::vector<StoredLine> stored_before;  // it was compiled anew

std::vector<StoredLine> stored_lines() {
  const KeptPlace kept;
  std::vector<StoredLine> lines;
  if (level().lines.empty() || SetPosRTL(kCommandSection, 0)) return lines;
  int open_loops = 0;
  for (Co co; ReadCoRTL(co);) {
    const int64_t turns_from = open_loops > 0 ? lines.back().turns_from : co.CommOffset;
    StoredLine& line = lines.emplace_back(co.CommOffset, "", may_make_a_value(co), turns_from);
    if (command_text(co, line.text)) return {};
    if (co.comm_opt_num == op::kLoopStart) ++open_loops;
    if (co.comm_opt_num == op::kLoopEnd && open_loops > 0) --open_loops;
  }
  const int64_t end = program_end();
  lines.emplace_back(end, "", false, end);
  return lines;
}

}  // namespace

void keep_settings_of_caller(bool learns) {
  levels[SubLevel + 1] = {std::make_shared<const WhatCounts>(what_counts()), learns};
}

void program_begins() { levels[0] = {std::make_shared<const WhatCounts>(what_counts())}; }

void level_ends() { level() = {}; }

std::shared_ptr<const WhatCounts> counted_at_call() {
  const bool is_subroutine = program_kind(current_program().head.type) == kSubroutine;
  return SubLevel > 0 && is_subroutine ? level().at_start : nullptr;
}
std::shared_ptr<const WhatCounts> counted_before_learning() {
  return level().is_learned ? counted_at_call() : nullptr;
}

void line_begins(const Co& co) {
  may_differ |= learning();
  note(co.CommOffset);
  may_differ |= !changes_nothing(co);
}

void program_stands_at(int64_t position) {
  may_differ = true;
  note(std::min(position, program_end()));
}

void program_had_read_ahead(int32_t number) {
  Level& program = level();
  if (program.replaced.empty() || program.replaced_by <= number) return;
  std::erase_if(program.lines, [from = program.replaced.front().position](const BegunLine& line) {
    return line.position >= from;
  });
  program.lines.insert(program.lines.end(), program.replaced.begin(), program.replaced.end());
  program.replaced.clear();
}

BegunLine begun_above(int64_t position) {
  const std::vector<BegunLine>& lines = level().lines;
  const auto behind = std::ranges::upper_bound(lines, position, {}, &BegunLine::position);
  if (behind != lines.begin()) return behind[-1];
  may_differ = true;
  return {-1, level().at_start ? level().at_start : counted_now(), 0};
}

void forget_begun_lines(int64_t behind) {
  level().replaced.clear();
  std::erase_if(level().lines, [=](const BegunLine& line) { return line.position > behind; });
}

void program_changes_place() { stored_before = stored_lines(); }

FollowingBegunLines::FollowingBegunLines() {
  if (current_program().file[kCommandSection]) program_changes_place();
}

FollowingBegunLines::~FollowingBegunLines() {
  Level& program = level();
  const std::vector<StoredLine> before = std::exchange(stored_before, {}), now = stored_lines();
  if (before.empty() || now.empty()) {
    program.lines.clear();
    return;
  }
  const auto same = [](const StoredLine& a, const StoredLine& b) { return a.text == b.text; };
  const auto makes_value = [](const StoredLine& line) { return line.makes_value; };
  const std::ptrdiff_t change = std::min(
      std::ranges::mismatch(before, now, same).in1 - before.begin(), std::ssize(before) - 1);
  const auto [old_rest, new_rest] = std::mismatch(before.rbegin(), before.rend() - change,
                                                  now.rbegin(), now.rend() - change, same);
  const bool values_change = std::any_of(before.begin() + change, old_rest.base(), makes_value) ||
                             std::any_of(now.begin() + change, new_rest.base(), makes_value);

  const auto line_at = [&](int64_t position) {
    const auto line = std::ranges::lower_bound(before, position, {}, &StoredLine::position);
    return std::min(line - before.begin(), std::ssize(before) - 1);
  };
  // A loop's first lines have begun with what its last ones have set.
  forget_begun_lines(before[change].turns_from);
  for (BegunLine& line : program.lines) line.position = now[line_at(line.position)].position;
  const std::ptrdiff_t stood = line_at(program.features_stand_to),
                       behind = stood + std::ssize(now) - std::ssize(before);
  program.features_stand_to = now[stood <= change ? stood
                                  : values_change ? change
                                                  : std::max(change, behind)]
                                  .position;
}

int64_t features_stand_to() { return level().features_stand_to; }

void values_come_again_from(int64_t position) {
  const BegunLine line = begun_above(position);
  the_statistics().values_come_again(
      line.position == position ? line.reported : std::numeric_limits<int64_t>::max());
}

}  // namespace qt7
