#include "qt7/measure/sheet/sheet_commands.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/sheet/sheet_fits.h"
#include "qt7/measure/sheet/sheet_patterns.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

constexpr int kChoiceSlot = 2;  // axis, selector or number of points, by the command

// What a command's arguments ask for.
struct Plan {
  int hits = 1;
  std::function<int()> pattern;
};

const MeasuringCommand& row_of(const Co& co) { return *measuring_command(co.comm_opt_num); }

int plan_surface(Co& co, Plan& plan) {
  int axis = 0;
  if (const int error = GetIntNull(co, kChoiceSlot, 0, axis)) return error;
  plan.pattern = [axis] { return sm_surface(axis); };
  return kOk;
}

int plan_edge(Co& co, Plan& plan) {
  int selector = 0;
  if (const int error = GetIntNull(co, kChoiceSlot, 0, selector)) return error;
  plan.pattern = [selector] { return sm_edge(selector); };
  return kOk;
}

int plan_round(Co& co, Plan& plan) {
  const bool stud = co.comm_opt_num == op::kSheetMetalStud;
  RoundInSheet round = {.side = stud ? kOuter : kInner};
  int slot = row_of(co).diameter;
  if (const int error = read_count(co, kChoiceSlot, round.count)) return error;
  if (const int error = read_length(co, slot++, round.diameter)) return error;
  if (stud)
    if (const int error = read_length(co, slot++, round.height)) return error;
  if (const int error =
          BuildEndAngleCo(co, slot, round.count, D_2PI, round.angles.start, round.angles.end))
    return error;
  plan = {round.count, [=] { return stud ? sm_stud(round) : sm_hole(round); }};
  return kOk;
}

int plan_slot(Co& co, Plan& plan) {
  const MeasuringCommand& row = row_of(co);
  double width = 0, length = 0;
  int six = 0;
  if (const int error = GetIntNull(co, kChoiceSlot, 0, six)) return error;
  if (const int error = machine_direction(co, row.normal, sm.CoOrient.v)) return error;
  if (const int error = read_length(co, row.width, width)) return error;
  if (const int error = read_length(co, row.length, length)) return error;
  plan = {six ? 6 : 5, [=] { return sm_slot(width, length, six != 0); }};
  return kOk;
}

constexpr struct SheetCommand {
  int32_t code;
  int least_hits;
  int (*plan)(Co& co, Plan& plan);
} kCommands[] = {{op::kSheetMetalSurface, 1, plan_surface},
                 {op::kSheetMetalEdge, 1, plan_edge},
                 {op::kSheetMetalHole, 3, plan_round},
                 {op::kSheetMetalStud, 3, plan_round},
                 {op::kSheetMetalSlot, 3, plan_slot}};

int open_feature(Co& co, int least_hits) {
  const int result = StartCurFeat(co, true, least_hits);
  if (result == kOk) note_open_feature(CurFeat);
  return result;
}

int read_nominal(const Co& co) {
  if (const int error = machine_point(co, row_of(co).position, sm.CoXYZ.v)) return error;
  if (surface_known() && sm.CmdCode != op::kSheetMetalEdge)
    sm.CoIJK = sm.RefFeat.ijk;
  else if (const int error = machine_direction(co, row_of(co).direction, sm.CoIJK.v))
    return error;
  sm.CoHaveIJK = true;
  return kOk;
}

// The measure screen shows the samples as a plane or line of their own.
int sample_by_hand(Co& co, int hits) {
  Co sample = co;
  const CommandRec* command = GetComRec(cmd::kGeom);
  const OptionRec* option = GetOptId(sm.SampleDoneCode);
  sample.comm_opt_num = sm.SampleDoneCode;
  sample.Command = command ? command->name.view() : "";
  sample.Option = option ? option->name.view() : "";
  sample.num_args_req = sample.num_args_act = 0;
  if (const int error = StartCurFeat(sample, true, sm.SamplePts)) return error;
  CurFeat.id = sm.CmdCode;
  if (const int error = DoMANUALs(sample, sm.SamplePts)) return error;

  int datum_state = 0;
  Vec3 datum;
  SaveAllMDP(datum_state, datum.v);
  FeatureHits samples;
  if (const int error = AdjustMDP("DoSheetManual", nullptr)) return error;
  if (const int error = take_hits(samples)) return error;
  if (const int error = fit_sample(samples)) return error;
  if (const int error = open_feature(co, hits)) return error;
  RestoreAllMDP(datum_state, datum.v);
  return kOk;
}

// What the patterns would have made of the nominal values.
void settle_nominal() {
  if (sm.CmdCode == op::kSheetMetalEdge) {
    sm.CoIJK = -sm.CoIJK;
    if (sm.EdgeRef.id) sm.CoXYZ = onto_plane_of(sm.EdgeRef, sm.CoXYZ);
  } else if (!surface_known()) {
    set_surface(sm.CoXYZ, sm.CoIJK);
  }
}

// manual: the operator takes the feature's own hits too; else the commands that follow do.
int DoSheetManual(Co& co, int hits, bool manual) {
  if (sm.SamplePts > 0)
    if (const int error = sample_by_hand(co, hits)) return error;
  if (!manual) return kOk;
  settle_nominal();
  return take_hits_by_hand(co, hits);
}

int start(Co& co) {
  const SheetCommand& command = *std::ranges::find(kCommands, co.comm_opt_num, &SheetCommand::code);
  const int position = row_of(co).position;
  if (const int error = GetSheetData(co, kSheetExecuted)) return error;
  if (const int error = check_overhang()) return error;
  if (const int error = open_feature(co, command.least_hits)) return error;
  if (!given(co, position)) return DoSheetManual(co, command.least_hits, false);

  Plan plan;
  if (const int error = read_nominal(co)) return error;
  if (const int error = command.plan(co, plan)) return error;
  const SimulatedMoves moves;
  if (moves.by_hand()) return DoSheetManual(co, plan.hits, true);
  return run_confirmed(co, position, plan.pattern);
}

// SHEET_METAL/SURFACE, EDGE, HOLE, STUD and SLOT
int N_38801(Co& co, int done) {
  if (!done) return start(co);
  FeatureHits hits;
  if (const int error = take_hits(hits)) return error;
  return complete_sheet_feature(hits, co.comm_opt_num == op::kSheetMetalStud);
}

}  // namespace

int check_overhang() {
  const bool ball_touches =
      sm.CmdCode == op::kSheetMetalSurface || sm.CmdCode == op::kSheetMetalStud;
  return ball_touches || sm.Overhang == 0 ? kOk : require_shaft();
}

void register_sheet_metal_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kSheetMetalSurface, N_38801}, {op::kSheetMetalEdge, N_38801},
      {op::kSheetMetalHole, N_38801},    {op::kSheetMetalStud, N_38801},
      {op::kSheetMetalSlot, N_38801},    {op::kSheetMetalSetup, N_38803},
      {op::kSheetMetalShaft, N_38805}};
  add_handlers(kRows);
}

}  // namespace qt7
