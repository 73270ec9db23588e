#include "qt7/interpreter/run/repeated_failures.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/link/controller.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

using Place = std::vector<int64_t>;  // on each level: of the call, then of the command
using LoopCounts = std::map<std::pair<int, int64_t>, int32_t>;

struct Failure {
  std::string program;
  Place place;
  LoopCounts loops;
  std::string handler;                    // the label of ON_ERROR
  std::map<std::string, Place> assigned;  // where variables have got their values
  int64_t missing = 0;                    // which result
  bool operator==(const Failure&) const = default;
};

// Of those that lack a result the next attempt to measure it counts, and no counter.
std::vector<Failure> failures, lacking_result;
std::map<std::string, Place> assigned;  // since the first of them

Place place_of(const Co& co) {
  Place place;
  for (int level = 1; level <= SubLevel; ++level)  // the next command stands at that position
    place.push_back(program_level(level).calling_position - 1);
  place.push_back(co.CommOffset);
  return place;
}

// A loop that a jump has left is still open when it begins again.
LoopCounts loop_counts() {
  LoopCounts counts;
  for (const Loop& loop : open_loops()) counts[{loop.level, loop.body}] = loop.counter;
  return counts;
}

bool is_one_of(int32_t code, std::initializer_list<int32_t> codes) {
  return std::ranges::count(codes, native_code(code)) != 0;
}

// N = N + 1
bool counts_on(const Co& co) {
  std::string sum;
  return co.comm_opt_num == op::kNumberAssignment && GetQuotedString(co.txt, sum) == kOk &&
         mentions(sum, co.Label);
}

bool measures(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && option->kind_letter == 'D';
}

// TRIED = 1, which the label may ask for
bool assigns(const Co& co) {
  return co.comm_opt_num == op::kNumberAssignment || co.comm_opt_num == op::kTextAssignment;
}

// From the operator, a file, another program or station; or time has passed.
bool brings_news(const Co& co) {
  return counts_on(co) || (measures(co) && CanDoDCC('X') != 0) ||
         is_one_of(co.comm_opt_num,
                   {op::kTextPrompt, op::kTextString, op::kManualHits, op::kProgramPause,
                    op::kProgramDelay, op::kFileOpen, op::kFileRead, op::kPortRead,
                    op::kExecExternal, op::kMemoryBitTest, op::kMemoryBitWait, op::kMemoryByteTest,
                    op::kMemoryByteWait, op::kMergeSync, op::kMergeGetFeature});
}

}  // namespace

void forget_failures() {
  failures.clear();
  lacking_result.clear();
}

void note_success(const Co& co) {
  if (failures.empty() && lacking_result.empty()) return;
  if (assigns(co)) assigned[co.Label.str()] = place_of(co);
  if (brings_news(co)) return failures.clear();
  if (!measures(co) && co.comm_opt_num != op::kReportFeature) return;
  const Place here = place_of(co);
  std::erase_if(failures, [&](const Failure& failure) { return failure.place < here; });
}

bool fails_for_ever(const Co& co, int result) {
  const bool may_come = may_pass(result) && !stops_machine(result);
  const bool asks_again = is_one_of(co.comm_opt_num, {op::kTextPrompt, op::kTextString});
  if (may_come || asks_again || result == kAskPause || !RecoverableError(result)) return false;
  if (failures.empty() && lacking_result.empty()) assigned.clear();
  const bool lacks_result = result == kErrNotMeasured;
  Failure failure{current_program().program_name, place_of(co), loop_counts(),
                  handler_label(result),          assigned,     lacks_result ? refused_last() : 0};
  std::vector<Failure>& earlier = lacks_result ? lacking_result : failures;
  if (std::ranges::count(earlier, failure)) return true;
  earlier.push_back(std::move(failure));
  return false;
}

}  // namespace qt7
