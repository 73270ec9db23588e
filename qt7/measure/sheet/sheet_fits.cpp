#include "qt7/measure/sheet/sheet_fits.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {
namespace {

using Hits = std::span<SetPoint>;

// Points

// On a curved sheet only the distance along the nominal direction means something.
void Banana_comp(double point[3]) {
  if (!sm.CoHaveIJK) return;
  (sm.CoXYZ + dot(Vec3(point) - sm.CoXYZ, sm.CoIJK) * sm.CoIJK).copy_to(point);
}

// The feature's direction points out of the part.
int compensate_point(const SetPoint& hit) {
  if (const int error = m_normvect(CurFeat.ijk, CurFeat.ijk)) return error;
  SetProbeCompInfo(CurFeat, hit.tip_address, hit.diameter_selector, 1, hit.table_angle);
  double diameter = 0;
  return tip_UseVCpt(hit.tip_address, hit.diameter_selector, hit.table_angle, CurFeat.ijk,
                     CurFeat.xyz, diameter);
}

int fit_surface(Hits hits) {
  if (const int error = point_meas(0, hits, CurFeat)) return error;
  GetSheetIJK(CurFeat.ijk);
  if (const int error = compensate_point(hits.front())) return error;
  Banana_comp(CurFeat.xyz);
  return kOk;
}

int fit_edge(Hits hits) {
  mark_shaft_hits(hits);
  if (const int error = point_meas(0, hits, CurFeat)) return error;
  const Vec3 probing = sm.CoHaveIJK ? sm.CoIJK : Vec3(CurFeat.ijk), along = sm.RefFeat.ijk;
  // Samples by hand have given a line along the edge; without them `along` is 0.
  Vec3 out = dot(probing, along) * along - probing;
  if (normalise(out) != 0) out = -probing;
  out.copy_to(CurFeat.ijk);
  if (const int error = compensate_point(hits.front())) return error;
  Vec3 point = Vec3(CurFeat.xyz) - below_sheet();
  if (sm.EdgeRef.id) point = onto_plane_of(sm.EdgeRef, point);
  point.copy_to(CurFeat.xyz);
  Banana_comp(CurFeat.xyz);
  return kOk;
}

// Holes and slots

// Hits of the shaft are lifted to the sheet. A slanting shaft touches the upper edge on the side
// that it leans to, and the lower edge on the other.
void GB_comp(Hits hits) {
  mark_shaft_hits(hits);
  Vec3 shijk;
  if (!sm.CoHaveIJK || !shaft_direction(shijk)) return;
  const double tilt = shaft_tilt(shijk);
  const double offset = std::cos(tilt) * sm.Overhang <= sm.Thickness
                            ? std::abs(std::sin(tilt) * sm.Overhang)
                            : std::abs(std::tan(tilt) * sm.Thickness);
  const Vec3 normal = sm.RefFeat.ijk, centre = onto_plane_of(sm.RefFeat, sm.CoXYZ);
  Vec3 leaning = shijk - dot(shijk, normal) * normal;
  (void)normalise(leaning);  // stays 0 for a shaft that is square to the sheet
  for (SetPoint& hit : hits) {
    const Vec3 lifted = Vec3(hit.xyz) - below_sheet();
    const bool upper_edge = dot(lifted - centre, leaning) >= -D_EN09;
    (upper_edge ? lifted : lifted - offset * leaning).copy_to(hit.xyz);
  }
}

// Nothing else says which side of the sheet is up: the operator's position, or the work plane.
Vec3 upper_side(Hits hits) {
  if (sm.HaveDirVect == kDirVectFromDatum) {
    int state = 0;
    SaveAllMDP(state, sm.DirVect.v);
    sm.HaveDirVect = kDirVectHeld;
  }
  return sm.HaveDirVect ? sm.DirVect - Vec3(hits[1].xyz) : Vec3(Misc.refpl.ijk);
}

// Without a surface the hits give its direction, and the feature stays at their height.
template <typename Fit>
int fit_opening(Hits hits, Fit fit) {
  const bool from_hits = !surface_known() || sm.HaveDirVect != kNoDirVect;
  if (from_hits) {
    if (hits.size() < 3) return kErrTooFewHits;
    Vec3 normal;
    if (!normal_of_hits(hits, upper_side(hits), normal)) return kErrDegenerate;
    set_surface(hits[1].xyz, normal);
  }
  GB_comp(hits);
  const auto unnamed = CurFeat.refplane;
  if (const int error = fit()) return error;
  CurFeat.refplane = sm.RefFeat.name.empty() ? unnamed.view() : sm.RefFeat.name.view();
  if (!from_hits) onto_plane_of(sm.RefFeat, CurFeat.xyz).copy_to(CurFeat.xyz);
  return kOk;
}

int fit_hole(Hits hits) {
  FeatureRec no_seed;
  return fit_opening(
      hits, [&] { return circle_meas(Misc.formplot, sm.RefFeat, true, no_seed, hits, CurFeat); });
}

int fit_slot(Hits hits) {
  return fit_opening(
      hits, [&] { return slot_meas(sm.RefFeat.ijk, cv()->part_alignment, hits, CurFeat); });
}

// Its position is where it stands on the sheet.
int fit_stud(Hits hits) {
  FeatureRec no_seed;
  if (const int error = cylinder_meas(no_seed, hits, CurFeat)) return error;
  if (!surface_known()) return kOk;
  const Vec3 on_axis = CurFeat.xyz;
  return int_lineplane(on_axis.v, CurFeat.ijk, sm.RefFeat.ijk, CurFeat.xyz,
                       dot(sm.RefFeat.xyz, sm.RefFeat.ijk));
}

constexpr struct SheetFit {
  int32_t code, kind;
  int (*fit)(Hits hits);
} kFits[] = {{op::kSheetMetalSurface, kPoint, fit_surface},
             {op::kSheetMetalEdge, kPoint, fit_edge},
             {op::kSheetMetalHole, kCircle, fit_hole},
             {op::kSheetMetalStud, kCylinder, fit_stud},
             {op::kSheetMetalSlot, kSlot, fit_slot}};

}  // namespace

bool normal_of_hits(std::span<const SetPoint> hits, const Vec3& side, Vec3& normal) {
  if (hits.size() < 3) return false;
  const Vec3 middle = hits[1].xyz;
  Vec3 found = cross(Vec3(hits[0].xyz) - middle, Vec3(hits[2].xyz) - middle);
  if (normalise(found) != 0) return false;
  normal = dot(found, side) < 0 ? -found : found;
  return true;
}

int complete_sheet_feature(Hits hits, bool outside) {
  const auto row = std::ranges::find(kFits, sm.CmdCode, &SheetFit::code);
  if (row == std::end(kFits)) return kErrNoHandler;
  if (const int error = row->fit(hits)) return error;
  CurFeat.id = kSheetMetalFeature | row->kind | (outside ? kOutside : 0);
  set_field_at(CurFeat, kVectorDeviationAt, vector_deviation(CurFeat, Tolerance.values[0]));
  const bool hits_are_on_surface = row->kind == kCircle || row->kind == kCylinder;
  note_fitted_hits(CurFeat, hits_are_on_surface ? hits : Hits());
  return UpdateFeatureFile(CurFeat);
}

}  // namespace qt7
