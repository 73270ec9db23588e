#include "qt7/interpreter/run/commands_ahead.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <optional>
#include <utility>
#include <vector>

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/places_before_moves.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/move_start.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

// Each has told the machine something, and no more lines than these are on their way.
constexpr std::size_t kMostPlaces = kRingSlots;

struct Place {
  int32_t number = 0;  // vtalk.command
  int level = 0;
  int64_t position = 0;
  bool is_behind = false;  // the command in front of the position is meant
  std::vector<Loop> loops;
  MoveStart start;
  MoveStart awaited;  // ahead.chosen behind it
};

// Tip, wrist and table. With others the same places may lie in the part.
using Stance = std::array<double, 6>;  // mm and degrees
Stance stance_now() {
  const auto& tip = cv()->tip.data;
  return {tip.xyz[0], tip.xyz[1], tip.xyz[2], tip.wrist[0], tip.wrist[1], cv()->table_angle};
}
bool is_same(const Stance& a, const Stance& b) {
  return std::ranges::equal(a, b, [](double x, double y) { return std::abs(x - y) < 0.1; });
}

struct {
  std::deque<Place> places;
  std::optional<Place> interrupted;  // and nothing has been executed since
  PlacesBeforeMoves<Vec3> probe;
  PlacesBeforeMoves<double> table;
  MoveStart chosen;  // where the machine should stand, until it has gone there
  std::vector<std::pair<int32_t, Vec3>> led;  // the probe, by which command of the open feature
  Stance stance = {};                         // on that way
  bool goes_back = false;                     // over these places, before the next feature begins
  bool by_hand = false;                       // as asked, the operator has driven the probe last
  bool is_aside = false;                      // he has driven the probe, which hasn't moved since
  int32_t last_number = 0;
  int running_level = -1;  // of the command whose handler runs; -1: none
} ahead;

// A level that is being learned or holds a scan's results isn't closed for the machine's sake.
bool may_return_to(int level) {
  if (level > SubLevel || (level < SubLevel && IsSCANNominalActive())) return false;
  for (int upper = level; upper < SubLevel; ++upper)
    if (program_level(upper).run_mode == kLearnMode) return false;
  return true;
}

// Whether the command takes the probe or the table to a place that doesn't depend on where it was.
struct Motion {
  bool probe, table;
};
Motion motion_of(int32_t code) {
  constexpr int kProbeMoves = option_bit::kMoves | option_bit::kMovesScanning;
  const OptionRec* option = GetOptId(code);
  if (!option) return {};
  const bool told = vtalk.commanded == vtalk.command;
  const bool measures = option->kind_letter == 'D' && !ahead.goes_back;  // else stopped before it
  return {
      (option->flags & option_bit::kHits) || (told && (measures || (option->flags & kProbeMoves))),
      told && (option->flags & option_bit::kTurnsTable)};
}

void follow_motion(int32_t code) {
  const Motion motion = motion_of(code);
  if (motion.probe || move_start.probe) {
    ahead.probe.machine_moves(machine_stood.probe);
    ahead.chosen.probe.reset();
    ahead.by_hand = ahead.is_aside = false;
  }
  if (motion.table || move_start.table) {
    ahead.table.machine_moves(machine_stood.table);
    ahead.chosen.table.reset();
  }
  // Another tip's ball is elsewhere, and so is the part on a turned table.
  constexpr int kTurns = option_bit::kTurnsWrist | option_bit::kTurnsTable;
  const OptionRec* option = GetOptId(code);
  if (ahead.is_aside && option && (option->flags & kTurns)) ahead.chosen.probe.reset();
}

// Within the open feature, not in front of it. Nobody has sent the probe where a hand has left it.
void follow_way(int32_t code) {
  const OptionRec* option = GetOptId(code);
  if (!option || option->kind_letter == 'D') return;
  ahead.goes_back = false;
  if (!Misc.donepending || ahead.by_hand) return;
  if (!is_same(ahead.stance, stance_now())) ahead.led.clear();
  ahead.stance = stance_now();
  const bool stays_at_surface = vtalk.noretract && (option->flags & option_bit::kHits);
  const Vec3 before_surface = Vec3(vtalk.xyz) - vtalk.prehit * Vec3(vtalk.ijk);
  ahead.led.emplace_back(vtalk.command, stays_at_surface ? before_surface : commanded_place());
}

int read_place(Vec3& place) {
  const int error = fpxvaltalk(CCREADCOUNTER);
  place = vtalk.xyz;
  return error;
}

void forget_places() {
  ahead.probe = {};
  ahead.table = {};
}

// The interrupted command begins where it did. What it doesn't move is still awaited elsewhere.
MoveStart start_again(const MoveStart& own) {
  MoveStart start = ahead.chosen;
  if (own.probe || own.table) start.returns = own.returns;
  if (own.probe) start.probe = own.probe;
  if (own.table) start.table = own.table;
  return start;
}

// Of the present command. Has its level been closed meanwhile, it counts as its call.
void note_place(int level, int64_t position) {
  const bool is_closed = level > SubLevel;
  if (is_closed) position = program_level(SubLevel + 1).calling_position;
  if (ahead.places.size() == kMostPlaces) ahead.places.pop_front();
  ahead.places.push_back({vtalk.command, std::min(level, SubLevel), position, is_closed,
                          open_loops(), move_start, ahead.chosen});
}

bool close_levels_above(int level) {
  for (int open = SubLevel; SubLevel > level; open = SubLevel) {
    CloseSub(kDropLevelText);
    if (SubLevel == open) return false;  // its files can't be closed
  }
  return true;
}

}  // namespace

CommandAhead::CommandAhead(const Co& co)
    : code_(co.comm_opt_num),
      position_(co.CommOffset),
      outer_number_(vtalk.command),
      outer_line_(vtalk.line),
      outer_level_(ahead.running_level),
      is_part_of_outer_(outer_level_ == SubLevel) {
  vtalk.stopped_at.reset();
  if (is_part_of_outer_) return;
  ahead.running_level = SubLevel;
  vtalk.line = co.Lineno;
  vtalk.command = ++ahead.last_number;
  if (!(cv()->LearnMode & kExecuteMode)) ahead.chosen = {};  // the operator has gone on learning
  interrupted_start = ahead.chosen;
  if (const auto& stopped = ahead.interrupted) {
    if (stopped->level == SubLevel && stopped->position == position_)
      interrupted_start = start_again(stopped->start);
    ahead.interrupted.reset();
  }
  move_start = machine_stood = {};
  ahead.probe.command_begins(vtalk.command, {SubLevel, co.CommOffset}, interrupted_start.probe);
  ahead.table.command_begins(vtalk.command, {SubLevel, co.CommOffset}, interrupted_start.table);
  line_begins(co);
}

CommandAhead::~CommandAhead() {
  if (is_part_of_outer_) return;
  follow_motion(code_);
  if (vtalk.commanded == vtalk.command) {
    note_place(ahead.running_level, position_);
    follow_way(code_);
  } else if (ahead.last_number == vtalk.command) {
    --ahead.last_number;  // nor has another one told the machine anything that it has run
  }
  interrupted_start = {};
  ahead.running_level = outer_level_;
  if (outer_level_ < 0) return;
  vtalk.command = outer_number_;
  vtalk.line = outer_line_;
}

int CommandAhead::let_machine_catch_up() const {
  if (ahead.places.empty() && vtalk.commanded != vtalk.command) return 0;
  if (const int error = fpxvaltalk(CCVALWAIT)) return error;
  ahead.places.clear();
  vtalk.commanded = 0;  // nothing of this command is left to do either
  return 0;
}

void level_closes() {
  ahead.probe.forget_level(SubLevel);
  ahead.table.forget_level(SubLevel);
  level_ends();
  for (Place& place : ahead.places) {
    if (place.level != SubLevel) continue;
    place.position = current_program().calling_position;
    place.is_behind = true;
    --place.level;
  }
}

void follow_commands_ahead(int64_t position, int64_t shift) {
  forget_places();
  forget_begun_lines(position);
  // The new command and the interrupted one behind it begin where that did, until something moves.
  if (ahead.interrupted && ahead.interrupted->level == SubLevel &&
      ahead.interrupted->position == position)
    ahead.chosen = start_again(std::exchange(ahead.interrupted, std::nullopt)->start);
  for (Place& place : ahead.places) {
    if (place.level == SubLevel && place.position >= position) place.position += shift;
    move_loops(place.loops, position, shift);
  }
}

void positions_change() {
  ahead.places.clear();
  forget_places();
  interrupted_command_stands_at(-1);
}

void interrupted_command_stands_at(int64_t position) {
  if (ahead.interrupted) ahead.interrupted->position = position;
}

void forget_commands_ahead() {
  ahead.places.clear();
  ahead.interrupted.reset();
  ahead.chosen = {};
  ahead.led.clear();
  ahead.goes_back = ahead.by_hand = ahead.is_aside = false;
  forget_places();
}

void program_goes_on_at(int64_t position) {
  const CommandPlace command = {SubLevel, position};
  ahead.interrupted.reset();
  ahead.chosen = {ahead.probe.before(command), ahead.table.before(command), true};
  ahead.goes_back = ahead.by_hand = ahead.is_aside = false;
}

std::optional<Vec3> first_place_at(int64_t position) {
  return ahead.probe.before({SubLevel, position});
}
std::optional<Vec3> first_place() {
  return ahead.chosen.returns ? ahead.chosen.probe : std::nullopt;
}

void operator_has_driven() {
  ahead.probe.machine_moves({});
  ahead.chosen.probe.reset();
  ahead.led.clear();
  ahead.by_hand = true;
  ahead.is_aside = false;
}

int wait_for_operator(Driving why, const std::function<int()>& screen) {
  if (learning() || without_controller()) return screen();
  constexpr double kSamePlace = 1;  // mm; the place that was commanded is some microns off
  Vec3 before, after;
  if (const int error = read_place(before)) return error;
  if (const int error = screen()) return error;
  if (const int error = read_place(after)) return error;
  if (length(after - before) <= kSamePlace) return 0;
  // Behind hits by hand he goes on driving: out of the feature.
  if (why == Driving::kAsAsked || ahead.by_hand)
    operator_has_driven();
  else if (!ahead.chosen.probe)
    ahead.chosen = {before, ahead.chosen.table};
  ahead.is_aside = why == Driving::kAside;
  return 0;
}

bool probe_is_aside() { return ahead.is_aside; }

bool stands_in_feature() {
  constexpr double kNear_mm = 10;  // a touch that found nothing has gone on searching
  const std::size_t places = ahead.led.size();
  return places > 1 && is_same(ahead.stance, stance_now()) &&
         distance_to_leg(cv()->counter_xyz, ahead.led[places - 2].second,
                         ahead.led[places - 1].second) < kNear_mm;
}

void go_back_through_feature() { ahead.goes_back = true; }

int feature_begins() {
  const bool goes_back = ahead.goes_back && stands_in_feature();
  // A place is dropped once the machine has left it for good: after a stop it goes on from there.
  for (; goes_back && ahead.led.size() > 1; ahead.led.pop_back()) {
    ahead.led.rbegin()[1].second.copy_to(vtalk.xyz);
    if (const int error = fpxvaltalk(CCMACHMOVE)) return error;
    if (const int error = fpxvaltalk(CCVALWAIT)) return error;
  }
  if (goes_back) vtalk.commanded = 0;  // the feature's own moves begin where they did before
  ahead.goes_back = false;
  ahead.led.clear();
  return 0;
}

bool return_to_machine(Co& co) {
  const int32_t number = command_in_work();
  if (number != 0) std::erase_if(ahead.led, [&](const auto& led) { return led.first > number; });
  const auto found = std::ranges::find(ahead.places, number, &Place::number);
  if (number == 0 || found == ahead.places.end() || !may_return_to(found->level)) return false;
  const Place there = *found;
  if (!close_levels_above(there.level)) return false;
  if (there.is_behind)
    read_command_before(there.position, co);
  else if (ReadCoPosRTL(co, there.position, false))
    return false;
  restore_loops(there.loops);
  ahead.probe.stopped_at(number, {SubLevel, co.CommOffset});
  ahead.table.stopped_at(number, {SubLevel, co.CommOffset});
  ahead.chosen = there.awaited;  // later moves haven't been made
  if (there.start.returns && there.start.probe) ahead.chosen.probe = there.start.probe;
  if (!there.is_behind) ahead.interrupted = there;
  program_had_read_ahead(number);
  return SetPosRTL(kCommandSection, co.CommOffset) == 0;
}

void read_command_before(int64_t position, Co& co) {
  int64_t former = 0;
  if (RewindCoRTL(former)) return;
  for (Co next; ReadCoRTL(next) && next.CommOffset < position;) co = next;
}

}  // namespace qt7
