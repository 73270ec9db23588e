#include "qt7/measure/probe_commands.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/tip_summary.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/machine.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/roles/argument_defaults.h"

namespace qt7 {
namespace {

constexpr int kReplaceTipsQuestion = 98, kReplaceTableQuestion = 101;

// QUALIFY/TIP
int N_40002(Co& co, int) {
  PrintCo(co);
  if (const int error = tip_read(kTempTip, co.ar[0].arg, 0, true)) return error;
  return IsSCANNominalActive() ? CheckMDP(co.comm_opt_num, true, kForCommand) : kOk;
}

// QUALIFY/RECALL
int N_40003(Co& co, int) {
  PrintCo(co);
  return tip_recall(co.ar[0].arg);
}

// QUALIFY/SAVE
int N_40004(Co& co, int) {
  PrintCo(co);
  return set_status(co, 0, tip_save(co.ar[0].arg, learning() ? kReplaceTipsQuestion : 0));
}

// QUALIFY/TABLE: the axis of the rotary table, from a feature on it and one along it.
int N_40005(Co& co, int) {
  PrintCo(co);
  constexpr int kAnyFeature = 0, kDirected = 4;
  FeatureRec place, axis;
  const int bad_place = set_status(co, 0, GetFeatData(co.ar[0].arg, 1, kAnyFeature, place));
  const int bad_axis = set_status(co, 1, GetFeatData(co.ar[1].arg, 1, kDirected, axis));
  if (bad_place || bad_axis) return bad_place ? bad_place : bad_axis;
  if (const int answer = CanDoDCC('T'); answer < 0) return answer;
  a_part2mach(place.xyz, true, cv()->head_alignment, place.xyz);
  a_part2mach(axis.ijk, false, cv()->head_alignment, axis.ijk);
  constexpr double kNearlyUpright = 0.95;
  if (!(axis.ijk[2] >= kNearlyUpright)) return kErrTableAxis;

  AlignRec table;
  const double way = place.xyz[2] / axis.ijk[2];  // to where the axis meets the machine's zero
  for (int i = 0; i < 2; ++i) table.origin[i] = place.xyz[i] - way * axis.ijk[i];
  if (const int error = m_gettransmat(axis.ijk, table.matrix)) return error;
  return align_write("TableComp", "Table_1", learning() ? kReplaceTableQuestion : 0,
                     kTableAlignmentFile, table);
}

// QUALIFY/DIAMETER
int N_40007(Co& co, int) {
  PrintCo(co);
  double diameter;
  if (const int error = GetNewUnits(co, 1, kLength, {&diameter, 1})) return error;
  if (const int error = tip_change(kTempTip, co.ar[0].arg, diameter)) return error;
  the_argument_defaults().SaveArgDefD(diameter, kLength, kRememberedBallDiameter);
  return kOk;
}

// QUALIFY/DIRECTION
int N_40008(Co& co, int) {
  PrintCo(co);
  Vec3 direction;
  double tolerance, wrist[2];
  if (const int error = GetNewUnits(co, 0, kNoUnit, direction.v)) return error;
  if (const int error = normalise(direction)) return error;
  a_part2mach(direction.v, false, cv()->part_alignment, direction.v);
  if (const int error = GetNewUnits(co, 3, kAngle, {&tolerance, 1})) return error;
  for (int i = 0; i < 2; ++i)
    if (const int error = GetDoubleNull(co, 4 + i, kNoUnit, -1, wrist[i])) return error;
  return tip_smart(kTempTip, direction.v, tolerance, wrist);
}

// QUALIFY/MIRROR
int N_40009(Co& co, int) {
  PrintCo(co);
  return tip_mirror(kTempTip, co.ar[0].arg, co.ar[1].arg);
}

// QUALIFY/RESET
int N_40010(Co& co, int) {
  PrintCo(co);
  if (const int error = f_TruncFile(kTempTip, kTipFile)) return error;
  if (given(co, 1)) return tip_assoc(co.ar[1].arg);
  if (given(co, 0) && co.ar[0].u.i == 1) tip_init();
  return kOk;
}

// QUALIFY/SETUP: where the reference sphere stands, until the probe has located it.
int N_40011(Co& co, int) {
  PrintCo(co);
  double values[4];  // diameter, centre
  for (int i = 0; i < 4; ++i)
    if (const int error = GetDoubleNull(co, i, kLength, 0, values[i])) return error;
  double offsets[3] = {};
  if (const int error = the_station().comp_offsets(offsets)) return error;
  TipBlock& tip = cv()->tip;
  if (reference_is_settled()) return kOk;
  tip.refsphdia = values[0];
  for (int i = 0; i < 3; ++i) tip.refsph[i] = values[i + 1] - offsets[i];
  for (int i = 0; i < 4; ++i)
    the_argument_defaults().SaveArgDefD(values[i], kLength, kRememberedSphereDiameter + i);
  tip_qualsetup(kDiameterKnown | kOffsetKnown);
  return kOk;
}

// Tips are named by numbers, too: those may come from a variable.
int tip_name(const Co& co, std::string& name) {
  name = co.ar[0].arg.str();
  FeatureRec variable;
  const bool from_variable = name.find(".SC") != name.npos && name.find('[') == name.npos &&
                             FindFeature(GetElementName(name), variable) == kOk;
  if (!from_variable) return kOk;
  double number;
  if (const int error = expr(name, number)) return error;
  name = std::to_string(static_cast<int>(std::clamp(number, -1e9, 1e9)));
  return kOk;
}

// QUALIFY/LIST
int N_40013(Co& co, int) {
  PrintCo(co);
  int device;
  if (const int error = CanWriteNull(co, 1, device)) return set_status(co, 1, error);
  std::string name;
  if (const int error = tip_name(co, name)) return set_status(co, 0, error);
  return TipSummary(name, device);
}

}  // namespace

void register_probe_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kQualifyTip, N_40002},      {op::kQualifyRecall, N_40003},
      {op::kQualifySave, N_40004},     {op::kQualifyTable, N_40005},
      {op::kQualifyDiameter, N_40007}, {op::kQualifyDirection, N_40008},
      {op::kQualifyMirror, N_40009},   {op::kQualifyReset, N_40010},
      {op::kQualifySetup, N_40011},    {op::kQualifyList, N_40013}};
  add_handlers(kRows);
}

}  // namespace qt7
