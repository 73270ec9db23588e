#include "qt7/interpreter/run/counted_then.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>
#include <map>
#include <memory>
#include <utility>

#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

struct Begin {
  int64_t reported = 0;  // values for the statistics
  std::shared_ptr<const CountedThen> counted;
  int64_t order = 0;
  int32_t number = 0;
};
struct Begun {  // of each command
  Begin last, before;
};

struct {
  std::map<CommandPlace, Begun> begun;
  int64_t last_order = 0;
  std::array<Turn, kProgramLevels> turns;
  bool in_doubt = false;
} record;

// nullptr: not in the present turn.
const Begin* begin_in(const Turn& turn, int64_t position, const Begin& begin) {
  const bool counts = position < turn.start || begin.order >= turn.first_begun;
  return counts && begin.counted ? &begin : nullptr;
}

const Begin* begin_at(int64_t position) {
  const auto found = record.begun.find({SubLevel, position});
  return found == record.begun.end()
             ? nullptr
             : begin_in(record.turns[SubLevel], position, found->second.last);
}

bool counts_now(const CountedThen& then) {
  return then.inches == (cv()->inch != 0) &&
         without_sign(then.work_plane) == Misc.refpl.name.view() &&
         std::ranges::equal(then.normal.v, Misc.refpl.ijk) && then.made_at == Misc.refpl.time &&
         then.system == Misc.msystem &&
         std::memcmp(&then.nominals, &Tolerance, sizeof Tolerance) == 0;
}

// Most commands leave it, and share a copy.
std::shared_ptr<const CountedThen> counted_now() {
  static std::shared_ptr<const CountedThen> last;
  if (!last || last->in_doubt != record.in_doubt || !counts_now(*last))
    last = std::make_shared<const CountedThen>(
        CountedThen{Tolerance, signed_name(Misc.refpl), Vec3(Misc.refpl.ijk), Misc.refpl.time,
                    Misc.msystem, cv()->inch != 0, record.in_doubt});
  return last;
}

}  // namespace

const CountedThen* counted_then(int64_t position) {
  const Begin* begin = begin_at(position);
  return begin ? begin->counted.get() : nullptr;
}

bool has_begun() { return record.begun.lower_bound({SubLevel, 0}) != record.begun.end(); }

void values_come_again_from(int64_t position) {
  const Begin* begin = begin_at(position);
  the_statistics().values_come_again(begin ? begin->reported : std::numeric_limits<int64_t>::max());
}

void doubt_what_counts(bool in_doubt) { record.in_doubt = in_doubt; }

Turn present_turn(int level) { return record.turns[level]; }

void note_begin(int32_t number, CommandPlace command) {
  Turn& turn = record.turns[command.first];
  Begun& begun = record.begun[command];
  const Begin* former = begin_in(turn, command.second, begun.last);
  const bool as_before = former && counts_now(*former->counted);
  if (as_before) record.in_doubt &= former->counted->in_doubt;
  ++record.last_order;
  if (command.second < turn.last_position || (former && !as_before))
    turn = {command.second, record.last_order};
  turn.last_position = command.second;
  begun.before = std::exchange(
      begun.last, {the_statistics().reported(), counted_now(), record.last_order, number});
}

void another_turn_begins() { record.turns[SubLevel] = {0, record.last_order + 1}; }

void operator_goes_on_at(int64_t position) {
  Turn& turn = record.turns[SubLevel];
  if (position < turn.start) turn.first_begun = record.last_order + 1;
  turn.last_position = 0;
}

void turn_back_to(int32_t number, CommandPlace command, const Turn& turn) {
  record.turns[command.first] = {turn.start, turn.first_begun};
  for (auto& [place, begun] : record.begun)
    if (begun.last.number > number && place <= command) begun.last = begun.before;
}

void forget_turns() {
  record.begun.clear();
  record.turns = {};
}
void forget_turns(int level) {
  std::erase_if(record.begun, [level](const auto& c) { return c.first.first == level; });
  record.turns[level] = {};
}

}  // namespace qt7
