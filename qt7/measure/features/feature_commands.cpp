#include "qt7/measure/features/feature_commands.h"

#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/measure/align321/commands.h"
#include "qt7/measure/align_commands.h"
#include "qt7/measure/construct.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_done.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/features/recall.h"
#include "qt7/measure/features/typed_point.h"
#include "qt7/measure/generate.h"
#include "qt7/measure/learning/recognition.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/machine_state.h"
#include "qt7/measure/moves.h"
#include "qt7/measure/older_commands.h"
#include "qt7/measure/probe_commands.h"
#include "qt7/measure/qualification.h"
#include "qt7/measure/scan/scan_program.h"
#include "qt7/measure/sheet/older_sheet.h"
#include "qt7/measure/sheet/sheet_commands.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/measure/temperature.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/unmeasured.h"

namespace qt7 {
namespace {

template <int (*start)(Co&)>
int measure(Co& co, int done) {
  return done ? complete_feature(co) : start(co);
}

int store_hits(Co& co, int done) {
  if (!done) return start_set_point(co);
  if (SetPType() != kHitFileOutput) return kErrNoHandler;  // an error has given it up
  if (const int error = WriteNSetPoint(0)) return error;
  if (const int error = CloseSetPoint()) return error;
  note_measured(Measurement::kStoredHits, CurFeat.name);
  return 0;
}

int take_only_hits(Co& co, int done) { return done ? 0 : start_empty(co); }

void register_fitting_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kGeomPoint, measure<start_point>},
      {op::kGeom2dLine, measure<start_line>},
      {op::kGeom3dLine, measure<start_line>},
      {op::kGeomCircle, measure<start_circle>},
      {op::kGeomPlane, measure<start_plane>},
      {op::kGeomCylinder, measure<start_cylinder>},
      {op::kGeomCone, measure<start_cone>},
      {op::kGeomSphere, measure<start_sphere>},
      {op::kGeomSlot, measure<start_slot>},
      {op::kGeomCenter, measure<start_located>},
      {op::kGeomAfr, N_38112},
      {op::kQualifyNewTip, N_38190},
      {op::kQualifyOneTip, N_38191},
      {op::kQualifyLocate, N_38192},
      {op::kQualifyTaper, N_38193},
      {op::kGeomSetpoint, store_hits},
      {op::kGeomEmpty, take_only_hits},
      {op::kDone, N_38199},
  };
  add_handlers(kRows);
}

}  // namespace

void register_measuring_handlers() {
  register_fitting_handlers();
  register_construction_handlers();
  register_generating_handlers();
  register_alignment_handlers();
  register_321_handlers();
  register_move_handlers();
  register_manual_handlers();
  register_recall_handlers();
  register_scan_handlers();
  register_probe_handlers();
  register_temperature_handlers();
  register_sheet_metal_handlers();
  register_older_measuring_handlers();
  register_older_sheet_handlers();
}

void begin_program() {
  Misc.refpl = StandList[0];
  UpdatePlane();
  propose_sheet_settings();
}

int direct_learned_point(double* xyzijk) {
  Vec3 point;
  for (int i = 0; i < 3; ++i) {
    point[i] = xyzijk[i];
    SystemAxis(kLength, point[i]);
  }
  return AdjustMEASUREMDP("MEASURE/;", true, point.v, xyzijk + 3);
}

}  // namespace qt7
