#include "qt7/measure/features/datum_point.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {

namespace {

constexpr int kNoFeatureText = 63, kTouchPointText = 399, kFeatureText = 404, kHitsText = 405;

struct DatumPoint {
  int state = kNoDatum;
  Vec3 point;
  std::string recall_note;  // what is recalled, for the question
} datum;

std::string text20(int number) {
  std::string text;
  GetTextStr(kText20, number, text);
  return text;
}

// From one point to the other, or zero when they are the same.
int direction_between(const Vec3& from, const Vec3& to, double direction[3]) {
  return m_normvect((to - from).v, direction) == 0 ? 0 : kErrLineFit;
}

SetPoint* first_real_hit() {
  SetPoint* hits = GetPointAddr();
  const int count = std::clamp(NumberToBeReadPB(), 0, kMaxHits);
  SetPoint* found =
      std::find_if(hits, hits + count, [](const SetPoint& hit) { return hit.tip_address != -1; });
  return found == hits + count ? nullptr : found;
}

// These take a hit from wherever the probe comes.
bool needs_no_datum(int32_t code) {
  return code == op::kGeomCenter || code == op::kQualifyLocate || code == op::kGeomSetpoint;
}

// What a sheet-metal command needs next.
std::string sheet_metal_note(int32_t code, int place) {
  enum { kSideText = 400, kEdgeText, kSamplesText, kThenFeatureText };
  // While samples are taken by hand, the feature's kind holds the command that they serve.
  if (place == kAfterLearnedHits && IsSheetMetalFeature(CurFeat.id)) code = CurFeat.id;
  if (!IsSheetMetalFeature(code) || IsSCANNominalActive()) return {};
  if (CheckForSheetMetalDirVect(code)) return '\n' + text20(kSideText);
  if (sm.SamplePts == 0) return {};
  if (code == op::kSheetMetalEdge) return '\n' + text20(kEdgeText);
  return '\n' + text20(kSamplesText) + '\n' + text20(kThenFeatureText);
}

}  // namespace

int StateMDP() { return datum.state; }

void SaveMDP(int selector, const double centre[3]) {
  if (!PromptForMDP) return;
  datum.state = selector == kOuter ? kOuterCentre : kInnerCentre;
  datum.point = centre;
}

void SavePointMDP(const double point[3]) {
  datum.point = point;
  datum.state = PromptForMDP ? kTouchedDatum | kUnusedDatum : kNoDatum;
}

void SaveAndResetMDP(double point[3]) {
  datum.point.copy_to(point);
  ResetMDP();
}

void SaveAllMDP(int& state, double point[3]) {
  state = datum.state;
  datum.point.copy_to(point);
}

void RestoreAllMDP(int state, const double point[3]) {
  datum.state = state;
  datum.point = point;
}

void ResetMDP() { datum.state = kNoDatum; }

int AdjustMDP(std::string_view caller, SetPoint* hit) {
  const int kind = datum.state & MDP_STATE_mask;
  if (kind == kNoDatum) return 0;
  if (!hit) hit = first_real_hit();
  if (!hit) {
    ResetMDP();
    return 0;
  }
  if (kind != kTouchedDatum && kind != kInnerCentre && kind != kOuterCentre) return kErrBadRequest;
  const Vec3 touched = hit->xyz;
  const int error = kind == kOuterCentre ? direction_between(touched, datum.point, hit->ijk)
                                         : direction_between(datum.point, touched, hit->ijk);
  lprintf(trace::kTip, "AdjustMDP: %.*s: state %d, result %d\n", static_cast<int>(caller.size()),
          caller.data(), datum.state, error);
  ResetMDP();
  return error;
}

int AdjustMEASUREMDP(std::string_view, bool in_part, const double point[3], double direction[3]) {
  const int kind = datum.state & MDP_STATE_mask;
  if (kind == kNoDatum || !(datum.state & kUnusedDatum)) return 0;
  datum.state = kind;
  if (kind != kTouchedDatum) return 0;
  Vec3 from = datum.point;
  if (in_part) a_mach2part(from.v, true, cv()->part_alignment, from.v);
  return direction_between(from, point, direction);
}

bool WillPromptForMDP(int32_t code, bool force, int place) {
  if (!PromptForMDP) return false;
  const bool held = (datum.state & MDP_STATE_mask) != kNoDatum;
  if (held || (place == kAfterLearnedHits && PointsRequested > 0)) return force;
  if (place == kScreenOpens && needs_no_datum(code)) return force;
  return place != kAfterLearnedHits || !needs_no_datum(CurFeat.comm_opt_num);
}

int CheckMDP(int32_t code, bool force, int place, std::string_view text) {
  if (!WillPromptForMDP(code, force, place)) return 0;
  std::string question(text.empty() ? CurLabel.view() : text);
  question += "\n\n" + text20(kTouchPointText);
  if (code == op::kRecallFeature || code == op::kRecallBuffer) question += datum.recall_note;
  question += sheet_metal_note(code, place);
  the_operator().MsgeWarning("", question);
  if (const int error = request(CCREADCOUNTER)) return error;
  datum.point = vtalk.xyz;
  datum.state = kTouchedDatum | kUnusedDatum;
  return 0;
}

int RecallForMDP(int32_t code, SetPoint& hit, std::string_view name) {
  const bool in_scan = IsSCANNominalActive();
  if (learning() || hit.tip_address == -1) return 0;
  if ((PointsRequested > 0 && !in_scan) || PointsInFile > 0) return 0;
  datum.recall_note.clear();
  if (code == op::kRecallFeature || code == op::kRecallBuffer)
    datum.recall_note = "\n(" + text20(code == op::kRecallFeature ? kFeatureText : kHitsText) +
                        ' ' + std::string(name) + ')';
  const std::string_view subject = in_scan ? ScanInfo.nominal_name.view() : CurFeat.name.view();
  if (const int error = CheckMDP(code, true, kForCommand, subject)) return error;
  return AdjustMDP("RecallForMDP", &hit);
}

int UpdateRefplane(std::string_view plane) {
  Misc.refpl.name = plane;
  UpdatePlane();
  return 0;
}

void UpdatePlane() {
  constexpr int kStandardPlanes = 3;
  for (int i = 0; i < kStandardPlanes; ++i)
    if (StandList[i].name == Misc.refpl.name) Tolerance.stdplane = i;
}

void UpdateRefPlaneFromFeature(std::string_view name) {
  const auto find = [](std::string_view wanted, FeatureRec& feature) {
    const int result = FindFeature(wanted, feature);
    return (result == 0 || result == kErrStandardFeature) && is_feature(feature.id);
  };
  FeatureRec feature;
  if (name.empty() || !find(name, feature)) return;
  if (!is_plane(feature.id)) {
    const std::string plane = feature.refplane.str();
    if (plane == text20(kNoFeatureText) || !find(plane, feature) || !is_plane(feature.id)) return;
  }
  Misc.refpl = feature;
  UpdatePlane();
}

bool GetAutoFeatArg(int axis, double& value) {
  enum { kX = 0, kZ = 2, kI = 8, kK = 10, kR = 11, kD = 12 };
  const Co& co = AutoFeatCo();
  const MeasuringCommand* row = measuring_command(co.comm_opt_num);
  const auto given = [&](int slot) { return slot >= 0 && co.ar[slot].ArgError == 0; };
  if (!row || !given(row->position)) return false;

  int slot = -1;
  double factor = 1;
  if (axis >= kX && axis <= kZ && row->second_position < 0) {
    slot = row->position + axis;
  } else if (axis >= kI && axis <= kK) {
    const int direction = row->normal >= 0 ? row->normal : row->direction;
    if (given(direction)) slot = direction + axis - kI;
  } else if ((axis == kR || axis == kD) && row->width >= 0) {
    slot = axis == kR ? row->width : row->length;
  } else if ((axis == kR || axis == kD) && row->second_diameter < 0) {
    slot = row->diameter;
    if (axis == kR) factor = 0.5;
  }
  if (!given(slot)) return false;
  value = factor * co.ar[slot].u.d;
  return true;
}

}  // namespace qt7
