#include "qt7/gui/learn/ways/place_in_run.h"

#include <algorithm>
#include <array>
#include <map>
#include <memory>
#include <span>
#include <utility>

#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/learn/ways/touched_feature.h"
#include "qt7/gui/learn/ways/way_by_hand.h"
#include "qt7/link/controller.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_done.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

std::array<PlaceInRun, kProgramLevels> written_levels;
PlaceInRun& written() { return written_levels[SubLevel]; }
struct Rest {
  std::string next_move;
  PlaceInRun end, former_end;
};
std::optional<Rest> waiting;  // behind an insertion
std::map<std::string, PlaceInRun> behind_features;
// When another tip has been chosen, the machine tells a little later where that one's ball is.
struct {
  Vec3 ball, offset;
} told;
// Likewise where it has arrived, if that differs from what is shown.
struct Arrival {
  Vec3 shown, scales;
};
std::optional<Arrival> arrived;

PlaceInRun at_move(const std::optional<Vec3>& scales) {
  PlaceInRun place;
  place.scales = scales;
  place.when = moment_of_hand();
  place.is_inserted = waiting.has_value();
  return place;
}
PlaceInRun nowhere() { return at_move(std::nullopt); }

void set_hits(PlaceInRun& place, std::span<const SetPoint> hits) {
  const Vec3 offset = offset_in_force(cv()->tip.data.xyz);
  place.hits.assign(hits.begin(), hits.end());
  for (SetPoint& hit : place.hits) (Vec3(hit.xyz) - offset).copy_to(hit.xyz);
}

void retract(PlaceInRun& place, double distance) {
  const SetPoint& last = place.hits.back();
  place.scales = Vec3(last.xyz) - distance * Vec3(last.ijk);
}

PlaceInRun with_hits(PlaceInRun place) {
  FeatureHits taken;
  if (take_hits(taken) || taken.count == 0) return place;
  set_hits(place, std::span<SetPoint>(taken));
  place.feature = CurFeat;
  (Vec3(CurFeat.xyz) - offset_in_force(cv()->tip.data.xyz)).copy_to(place.feature.xyz);
  return place;
}

// Where a run leaves it, which nobody has seen. In a narrow one that is no further than its middle.
PlaceInRun beside_feature(PlaceInRun place) {
  place = with_hits(std::move(place));
  if (!place.hits.empty()) retract(place, std::min(vtalk.retract, last_feature(place).room() / 2));
  return place;
}

PlaceInRun place_after(const pcd& p, bool has_run, const Vec3& before, const PlaceInRun& place) {
  constexpr double kMoved_mm = 0.5;
  // A measurement may end where the hand had the probe.
  const bool moved = measures_by_itself(p) || length(scales_now() - before) > kMoved_mm;
  if (p.minor == op::kMoveProbe || (has_run && moved)) return at_move(scales_now());
  if (p.minor == op::kDone) {
    // The tip's offset is what the hits on a reference sphere were taken for.
    if (IsQualifyTip(CurFeat.comm_opt_num)) return place;
    return behind_features[CurFeat.name.str()] =
               place.only_planned ? beside_feature(place) : with_hits(place);
  }
  const bool may_move =
      (p.servo & (option_bit::kMoves | option_bit::kMovesScanning)) || measures_by_itself(p);
  if (has_run || !(may_move || p.major == cmd::kManual || calls_program(p))) return place;
  PlaceInRun unknown = nowhere();
  unknown.only_planned = measures_by_itself(p);
  return unknown;
}

void put_behind_current(PlaceInRun place) {
  MbNode* const node = buf_current();
  if (!node) return;
  place.turned |= place_behind(node).turned;
  node->place = std::make_shared<const PlaceInRun>(std::move(place));
}

}  // namespace

const PlaceInRun& place_behind(const MbNode* node) {
  while (node && !node->place) node = node->prev;
  return node ? *node->place : written();
}

void note_place_in_run(const pcd& p, bool has_run, const Vec3& before, bool table_turned) {
  if (without_controller()) return;
  // When the table has turned, the part has gone away from the probe, perhaps with its coordinates.
  PlaceInRun place = table_turned ? at_move(scales_now()) : place_behind(buf_current());
  if (turns_in_place(p))
    place.turned |= fields_of(p).flags;
  else
    place = place_after(p, has_run, before, place);
  put_behind_current(std::move(place));
}

void note_place_in_run(const Vec3& scales) { put_behind_current(at_move(scales)); }

void note_measured_from_here() {
  PlaceInRun place = place_behind(buf_current());
  if (!place.scales || place.when < 0 || !place.feature.name.empty()) return;
  const Trial trial;
  FeatureHits taken;
  Co co;
  co.comm_opt_num = CurFeat.comm_opt_num;
  if (take_hits(taken) || taken.count == 0 || fit_feature(co, taken)) return;
  place = with_hits(std::move(place));
  if (!last_feature(place).stands_up()) return;
  place.feature.name = "";
  place.when = moment_of_hand();
  if (buf_current())
    put_behind_current(std::move(place));
  else
    written() = std::move(place);
}

void note_touch_in_run(const SetPoint& hit) {
  if (without_controller()) return;
  PlaceInRun place = nowhere();
  set_hits(place, {&hit, 1});
  retract(place, vtalk.retract);
  put_behind_current(std::move(place));
}

void note_retract(double distance) {
  PlaceInRun place = place_behind(buf_current());
  if (!place.scales || place.hits.empty()) return;
  retract(place, distance);
  behind_features[place.feature.name.str()] = place;
  put_behind_current(std::move(place));
}

void keep_place_in_run() {
  written() = place_behind(buf_current());
  // What is learned next may be a subroutine, and nobody knows from where it will be called.
  std::fill(written_levels.begin() + SubLevel + 1, written_levels.end(), nowhere());
}
void note_feature_of_run(bool by_hand) {
  if (!without_controller())
    behind_features[CurFeat.name.str()] =
        by_hand ? with_hits(nowhere()) : beside_feature(nowhere());
}
void forget_place_in_run() {
  written_levels.fill(nowhere());
  waiting.reset();
  behind_features.clear();
}
void program_ends_behind(const std::string& feature) {
  if (without_controller()) return;
  const auto known = behind_features.find(feature);
  written() = known == behind_features.end() ? nowhere() : known->second;
  written().feature.name = feature;
  written().is_inserted = false;
}
void program_ends_at(const Vec3& ball) {
  if (without_controller()) return;
  written() = at_move(ball - offset_in_force(cv()->tip.data.xyz));
  written().is_inserted = false;
  written().when = -1;
}

void note_end_of_run(bool of_call) {
  constexpr double kSamePlace_mm = 1;
  if (without_controller()) return;
  read_scales();
  PlaceInRun beside = beside_feature(nowhere());
  if (beside.scales && length(*beside.scales - scales_now()) <= kSamePlace_mm)
    written() = std::move(beside);
  else if (of_call)
    written() = at_move(scales_now());
}

void put_place_in_run_aside(const std::string& next_move, bool ends_here) {
  const PlaceInRun former = std::exchange(written(), nowhere());
  waiting = {next_move, ends_here ? at_move(scales_now()) : former, former};
}
void take_place_in_run_back(bool was_inserted) {
  if (!waiting) return;
  written() = was_inserted ? waiting->end : waiting->former_end;
  waiting.reset();
}
std::string next_move_behind_insertion() { return waiting ? waiting->next_move : ""; }
bool rest_ends_beside_feature() { return waiting && !waiting->end.hits.empty(); }

void read_scales() {
  const Vec3 shown = cv()->counter_xyz;
  const LeaveLinkErrors for_the_next_request;
  if (fpxvaltalk(CCREADCOUNTER)) return;
  arrived = {shown, Vec3(vtalk.xyz) - offset_in_force(cv()->tip.data.xyz)};
}

Vec3 scales_now() {
  const Vec3 ball = cv()->counter_xyz, offset = offset_in_force(cv()->tip.data.xyz);
  if (length(ball - told.ball) > 0 || length(offset - told.offset) == 0) told = {ball, offset};
  if (arrived && length(ball - arrived->shown) > 0) arrived.reset();
  return arrived ? arrived->scales : ball - told.offset;
}

Vec3 ball_now() { return scales_now() + told.offset; }

bool measures_by_itself(const pcd& p) {
  const bool in_macro = (p.type & kFeatureRecord) && !(p.type & kGeometric);
  return (p.type & kAutomaticElement) || (in_macro && (p.servo & option_bit::kAutomatic));
}

bool calls_program(const pcd& p) {
  const uint8_t option_class = fields_of(p).option_class;
  return option_class == kCallsProgram || option_class == kCallsProgram2;
}

bool turns_in_place(const pcd& p) {
  constexpr uint8_t kTurns = option_bit::kTurnsWrist | option_bit::kTurnsTable;
  const uint8_t flags = fields_of(p).flags;
  return (flags & kTurns) && !(flags & option_bit::kMoves);
}

}  // namespace qt7
