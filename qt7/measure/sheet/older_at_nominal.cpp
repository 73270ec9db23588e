// The older measurements that find place and size in a nominal feature of nearly their own name.
#include <algorithm>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/log.h"
#include "qt7/interpreter/commands/nominal_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/sheet/older_sheet.h"
#include "qt7/measure/sheet/sheet_commands.h"
#include "qt7/measure/sheet/sheet_fits.h"
#include "qt7/measure/sheet/sheet_patterns.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

constexpr int kNone = -1;
constexpr int32_t kSurface = op::kSheetMetalSurface, kEdge = op::kSheetMetalEdge,
                  kHole = op::kSheetMetalHole, kStud = op::kSheetMetalStud,
                  kSlotted = op::kSheetMetalSlot;

enum Manner : int {
  kSided = 0x1,     // inside or outside as the nominal feature is
  kReversed = 0x2,  // the direction is the one of probing
};

// Arguments by number.
struct Measurement {
  int32_t code, native;
  int nominal;    // kNone: the label with the affix names it
  int direction;  // a feature that has it; kNone: the nominal one
  int points, sample_distance, samples, axis;
  int manner = 0;
};
constexpr Measurement kMeasurements[] = {
    // clang-format off
    //                                nominal direction points distance samples axis
    {op::kMetalNomsurface, kSurface,  kNone,  kNone,    kNone, kNone,   0,      kNone},
    {op::kMetalRefsurface, kSurface,  0,      kNone,    kNone, kNone,   kNone,  1,     kReversed},
    {op::kMetalRefedge,    kEdge,     kNone,  0,        kNone, kNone,   kNone,  1,     kReversed},
    {op::kMetalNomhole,    kHole,     kNone,  kNone,    0,     1,       2,      kNone, kSided},
    {op::kMetalNomhole2,   kHole,     kNone,  kNone,    0,     1,       2,      kNone, kSided},
    {op::kMetalRefhole,    kHole,     kNone,  1,        0,     kNone,   0,      kNone},
    {op::kMetalPlainhole,  kHole,     kNone,  kNone,    0,     kNone,   kNone,  kNone},
    {op::kMetalNomstud,    kStud,     kNone,  kNone,    0,     1,       2,      kNone, kSided},
    {op::kMetalRefstud,    kStud,     kNone,  1,        0,     kNone,   kNone,  kNone, kSided},
    {op::kMetalNomslot,    kSlotted,  kNone,  kNone,    kNone, 0,       1,      kNone},
    {op::kMetalRefslot,    kSlotted,  kNone,  0,        kNone, kNone,   kNone,  kNone},
    // clang-format on
};

bool outside = false;  // of the feature that is open

int whole(const Co& co, int slot) { return slot != kNone && given(co, slot) ? co.ar[slot].u.i : 0; }

int read_named(Co& co, int slot, FeatureRec& feature) {
  const int result = GetFeatData(co.ar[slot].arg, 0, 0, feature);
  return result ? set_status(co, slot, result) : kOk;
}

int read_nominal(Co& co, const Measurement& row, FeatureRec& nominal) {
  if (row.nominal != kNone) return read_named(co, row.nominal, nominal);
  std::string name = co.Label.str();
  if (const int error = fix_feature_name(name)) return error;
  name = sm.DvNameMode ? name + sm.DvNameText.str() : sm.DvNameText.str() + name;
  int result = GetFeatData(name, 0, 0, nominal);
  const int32_t needed = row.native == kSlotted                       ? kHasTwoSizes
                         : row.native == kHole || row.native == kStud ? kHasSize
                                                                      : kHasAnyPosition;
  if (result == kOk && !(is_feature(nominal.id) && (nominal.id & needed))) result = kErrNoSuchValue;
  return result ? error_about(result, name) : kOk;
}

int read_place(Co& co, const Measurement& row, const FeatureRec& nominal) {
  FeatureRec directed = nominal;
  if (row.direction != kNone)
    if (const int error = read_named(co, row.direction, directed)) return error;
  sm.CoXYZ = nominal.xyz;
  sm.CoIJK = row.manner & kReversed ? -Vec3(directed.ijk) : Vec3(directed.ijk);
  sm.CoHaveIJK = true;
  return normalise(sm.CoIJK);
}

// One sample tells the sheet's height; two don't give a plane.
int read_sampling(const Co& co, const Measurement& row) {
  sm.SamplePts = whole(co, row.samples);
  if (row.code == op::kMetalNomsurface) sm.SamplePts = cut_number(co.ar[row.samples].u.d);
  if (sm.SamplePts == 2) sm.SamplePts = 3;
  return row.sample_distance == kNone ? kOk : read_length(co, row.sample_distance, sm.SampleInc);
}

int run_pattern(const Co& co, const Measurement& row, FeatureRec& nominal) {
  const int axis = row.axis == kNone ? 0 : (whole(co, row.axis) + 1) % 4;  // X, Y, Z, VECTOR
  if (row.native == kSurface) return sm_surface(axis);
  if (row.native == kEdge) return sm_edge(axis);
  if (row.native == kSlotted) {
    sm.CoOrient = nominal_length_direction(nominal);
    return sm_slot(nominal.scn[0], nominal.scn[1], false);
  }
  const int count = whole(co, row.points);
  RoundInSheet round = {.side = outside               ? kOuter
                                : row.manner & kSided ? kInnerOnArcs
                                                      : kInner,
                        .count = count,
                        .angles = {0, D_2PI * (count - 1) / count},
                        .diameter = nominal.scn[1],
                        .height = nominal.scn[2],
                        .from_top = true};
  if (row.native == kHole) return sm_hole(round);
  if (sm.SamplePts == 1) {  // then the nominal point is the stud's foot
    round.side = kOuter;
    round.from_top = false;
  }
  return sm_stud(round);
}

int start(Co& co, const Measurement& row) {
  begin_sheet_command(row.native);
  FeatureRec nominal;
  if (const int error = check_overhang()) return error;
  if (const int error = read_sampling(co, row)) return error;
  if (const int error = read_nominal(co, row, nominal)) return error;
  if (const int error = read_place(co, row, nominal)) return error;
  outside = (row.manner & kSided) && (nominal.id & kOutside);
  if (const int error = StartCurFeat(co, true, measuring_command(row.native)->minimum_hits))
    return error;
  note_open_feature(CurFeat);
  const SimulatedMoves moves;
  if (const int error = moves.refuse_by_hand()) return error;
  return run_confirmed(co, 0, [&] { return run_pattern(co, row, nominal); });
}

int complete(const Co& co, const Measurement& row) {
  lprintf(trace::kFeat, "Called by DONE: %s %s\n", co.Command.c_str(), co.Option.c_str());
  FeatureHits hits;
  if (const int error = take_hits(hits)) return error;
  const bool opening = row.native == kHole || row.native == kSlotted;
  if (Vec3 normal; opening && normal_of_hits(std::span<SetPoint>(hits), sm.CoIJK, normal))
    set_surface(sm.CoXYZ, normal);
  return complete_sheet_feature(hits, outside);
}

// METAL/NOMSURFACE and its kin
int N_80406(Co& co, int done) {
  const Measurement& row = *std::ranges::find(kMeasurements, co.comm_opt_num, &Measurement::code);
  return done ? complete(co, row) : start(co, row);
}

// NOMINAL/AFFIX
int N_80420(Co& co, int) {
  sm.DvNameMode = co.ar[0].u.i != 0;
  sm.DvNameText = co.ar[1].arg.view();
  return kOk;
}

}  // namespace

void register_measurements_at_nominal() {
  std::vector<HandlerRow> rows = {{op::kNominalAffix, N_80420}};
  for (const Measurement& row : kMeasurements) rows.push_back({row.code, N_80406});
  add_handlers(rows);
}

}  // namespace qt7
