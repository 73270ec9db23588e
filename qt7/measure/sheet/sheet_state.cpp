#include "qt7/measure/sheet/sheet_state.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/geometry/alignment/head_alignment.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/machine.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/proposed_values.h"

namespace qt7 {

SheetState sm;

namespace {

constexpr int kFeatureSlot = 0, kSamplingSlot = 1;
constexpr int kPlaneSamples = 3, kEdgeSamples = 2;
constexpr int kSideText = 336, kNoShaftText = 343;

enum Sampling : int { kNever = 0, kWhileLearning = 1, kAlways = 2 };

bool is_opening(int32_t code) { return code == op::kSheetMetalHole || code == op::kSheetMetalSlot; }

int read_feature(Co& co, int32_t any_of, FeatureRec& feature) {
  if (!given(co, kFeatureSlot)) return kOk;
  FeatureRec named;
  int result = GetFeatData(co.ar[kFeatureSlot].arg, 0, 0, named);
  if (result == kOk && !(is_feature(named.id) && (named.id & any_of))) result = kErrFeatureKind;
  if (result == kOk) result = m_normvect(named.ijk, named.ijk);
  if (result) return set_status(co, kFeatureSlot, result);
  feature = named;
  return kOk;
}

int GetDirectionVector(Vec3& position) {
  if (!the_operator().MsgeConfirm("", GetTextPtr(kText20, kSideText))) return kErrAborted;
  position = cv()->counter_xyz;
  return kOk;
}

int ask_for_side(int32_t code, int context) {
  if (WillPromptForMDP(code, true, context)) {
    sm.HaveDirVect = kDirVectFromDatum;
    return kOk;
  }
  if (const int error = GetDirectionVector(sm.DirVect)) return error;
  sm.HaveDirVect = kDirVectHeld;
  return kOk;
}

int plan_samples(const Co& co, int context) {
  const int32_t code = co.comm_opt_num;
  const int vector = measuring_command(code)->direction;
  const bool has_vector = given(co, vector) && given(co, vector + 1) && given(co, vector + 2);
  if (context == kSheetLearned) {
    const bool is_point = code == op::kSheetMetalSurface || code == op::kSheetMetalEdge;
    if (!has_vector && (!is_point || sm.LearnSample == 1)) sm.SamplePts = kPlaneSamples;
    return kOk;
  }
  int sampling = kNever;
  if (const int error = GetIntNull(co, kSamplingSlot, kNever, sampling)) return error;
  if (sampling == kNever)
    return code == op::kSheetMetalHole && !has_vector ? kErrNoHoleDirection : kOk;
  if (sampling == kWhileLearning && !learning()) return kOk;
  if (has_vector)
    sm.SamplePts = sm.DefSamplePts > 0 ? std::max(sm.DefSamplePts, kPlaneSamples) : 0;
  else if (!learning())
    sm.SamplePts = kPlaneSamples;
  else if (is_opening(code))
    return ask_for_side(code, context);
  return kOk;
}

}  // namespace

void sm_init() {
  sm = {};
  DevSign = 0;
  propose_sheet_settings();
}

void propose_sheet_settings() {
  proposed_values().sheet_metal_points = sm.DefSamplePts;
  proposed_values().sheet_metal = {sm.DefOverhang, sm.DefSampleRadius, sm.DefSampleInc,
                                   sm.Thickness};
}

bool IsSheetMetalFeature(int32_t code) {
  return code == op::kSheetMetalSurface || code == op::kSheetMetalEdge ||
         code == op::kSheetMetalStud || is_opening(code);
}

bool CheckForSheetMetalDirVect(int32_t code) {
  return IsSheetMetalFeature(code) && sm.HaveDirVect == kDirVectFromDatum;
}

void begin_sheet_command(int32_t code) {
  sm.CmdCode = code;
  sm.SampleDoneCode = code == op::kSheetMetalEdge ? op::kGeom3dLine : op::kGeomPlane;
  sm.SamplePts = 0;
  sm.HaveDirVect = kNoDirVect;
  if (!IsSheetMetalFeature(code)) return;
  sm.SampleRadius = sm.DefSampleRadius;
  sm.SampleInc = sm.DefSampleInc;
  sm.Overhang = sm.DefOverhang;
  sm.RefFeat = sm.EdgeRef = {};
  sm.CoHaveIJK = false;
}

int GetSheetData(Co& co, int context) {
  begin_sheet_command(co.comm_opt_num);
  if (!IsSheetMetalFeature(sm.CmdCode)) return kOk;
  const bool edge = sm.CmdCode == op::kSheetMetalEdge;
  if (const int error = edge ? read_feature(co, kHasDirection | kSheetMetalFeature, sm.EdgeRef)
                             : read_feature(co, kHasDirection, sm.RefFeat))
    return error;
  if (!surface_known()) sm.RefFeat = std::exchange(sm.SavedRef, {});
  if (surface_known()) return kOk;
  const int result = plan_samples(co, context);
  if (edge && sm.SamplePts > 0) sm.SamplePts = kEdgeSamples;
  return result;
}

void set_surface(const Vec3& point, const Vec3& normal) {
  sm.RefFeat.id = kPlane;
  sm.RefFeat.scn[0] = sm.RefFeat.scn[1] = dot(point, normal);
  point.copy_to(sm.RefFeat.xyz);
  normal.copy_to(sm.RefFeat.ijk);
}

int fit_sample(std::span<SetPoint> hits) {
  FeatureRec fitted;
  const int result = sm.SampleDoneCode == op::kGeomPlane    ? plane_meas(false, false, hits, fitted)
                     : sm.SampleDoneCode == op::kGeom3dLine ? line3d_meas(0, hits, fitted)
                                                            : kErrBadRequest;
  if (result == kOk) sm.RefFeat = fitted;
  return result;
}

void GetSheetIJK(double ijk[3]) {
  if (surface_known())
    Vec3(sm.RefFeat.ijk).copy_to(ijk);
  else if (sm.CoHaveIJK)
    sm.CoIJK.copy_to(ijk);
  else if (sm.CmdCode == op::kSheetMetalSurface)
    (-Vec3(ijk)).copy_to(ijk);
}

Vec3 onto_plane_of(const FeatureRec& feature, const Vec3& point) {
  const Vec3 normal = feature.ijk;
  return point - dot(point - Vec3(feature.xyz), normal) * normal;
}

bool shaft_direction(Vec3& shijk) {
  constexpr double kLongest = 2;  // a tip without one has zeros, or -999999
  shijk = shaft_in_force(cv()->tip.data);
  if (length(shijk) < kLongest && normalise(shijk) == kOk) return true;
  shijk = {};
  return false;
}

double shaft_tilt(const Vec3& shijk) {
  return std::acos(std::min(1.0, std::abs(dot(sm.RefFeat.ijk, shijk))));
}

bool shaft_touches() { return sm.Overhang != 0 && cv()->tip.data.shaftdiam > 0; }

double contact_radius() { return shaft_touches() ? cv()->tip.data.shaftdiam / 2 : probe_radius(); }

void SetBallShaft() { WhichDiam = shaft_touches(); }

void mark_shaft_hits(std::span<SetPoint> hits) {
  if (!shaft_touches()) return;
  for (SetPoint& hit : hits) hit.diameter_selector = 1;
}

Vec3 below_sheet() {
  Vec3 shijk;
  shaft_direction(shijk);
  return -sm.Overhang * shijk;
}

int require_shaft() {
  if (Vec3 shijk; shaft_direction(shijk)) return kOk;
  error_details().error_text = GetTextPtr(kText20, kNoShaftText);
  return kErrWithOwnText;
}

}  // namespace qt7
