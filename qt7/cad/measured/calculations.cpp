#include "qt7/cad/measured/calculations.h"

#include "qt7/cad/measured/to_feature.h"
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/features/feature_db.h"

namespace qt7::cad {
namespace {

enum MovementWord { kInside = 839, kInsideOnArcs, kOutsideOnArcs, kByRadius, kAsk };
enum LongText { kPlaceProbe = 20, kReverseQuestion };

int PutPtInBufferCt = 0;  // the index written last

struct Located {
  Vec3 point, direction;
  double radius = 0;

  int project(const Vec3& from, Vec3& foot) const {
    return proj_pointplane(from.v, direction.v, dot(point, direction), foot.v);
  }
};

Vec3 in_part(const Vec3& machine) {
  return CadStored2Display1(1) * into(cv()->part_alignment, machine, kAsPoint);
}

int locate(std::string_view name, Located& located) {
  const bool of_model = name.starts_with('\'') || name.starts_with('`');
  FeatureRec feature;
  if (const int error = of_model ? CadToFeat(feature, name.substr(1), name, kAnyKind)
                                 : GetFeatData(name, 0, 0, feature))
    return error;
  if (!is_feature(feature.id)) return kErrFeatureKind;
  located.point = of_model ? CadStored2Display3(feature.xyz, kAsPoint) : in_part(feature.xyz);
  located.direction =
      into(of_model ? state().CadAlign : cv()->part_alignment, feature.ijk, kAsDirection);
  located.radius = CadStored2Display1(feature.scn[0]);
  return kOk;
}

int ask_for_side(MoveQuestions& ask, Vec3& normal) {
  const int answer = ask.reverse(format_text("%s\n%.4lf %.4lf %.4lf",
                                             GetTextPtr(kText80, kReverseQuestion).c_str(),
                                             normal[0], normal[1], normal[2]));
  if (answer == 1) normal = -normal;
  return answer < 0 ? kErrAborted : kOk;
}

int side_of_probe(MoveQuestions& ask, Located& plane) {
  if (ask.probe_is_placed(GetTextPtr(kText80, kPlaceProbe)) < 0) return kErrAborted;
  if (const int error = fpxvaltalk(CCREADCOUNTER)) return error;
  Vec3 probe = in_part(vtalk.xyz), foot;
  if (const int error = plane.project(probe, foot)) return error;
  if (const int error = line_2points(foot.v, probe.v)) return error;
  plane.direction = probe;
  return kOk;
}

std::string side_name(const Vec3& normal) {
  int axis = std::abs(normal[0]) > std::abs(normal[1]) ? 0 : 1;
  if (std::abs(normal[2]) >= std::abs(normal[axis])) axis = 2;
  return {normal[axis] >= 0 ? '+' : '-', "XYZ"[axis]};
}

}  // namespace

int CalcApproachVector(std::string_view through, std::string_view along, std::string_view plane,
                       const Vec3& from, Vec3& vector) {
  vector = {};
  Located first, second, surface;
  if (const int error = locate(through, first)) return error;
  if (const int error = locate(along, second)) return error;
  if (const int error = locate(plane, surface)) return error;
  if (const int error = proj_lineplane(first.point.v, second.direction.v, surface.direction.v,
                                       dot(surface.point, surface.direction)))
    return error;
  Vec3 start, foot;
  if (const int error = surface.project(from, start)) return error;
  if (const int error = proj_pointline(start.v, first.point.v, second.direction.v, foot.v))
    return error;
  if (const int error = line_2points(start.v, foot.v)) return error;
  vector = foot;
  return kOk;
}

int CalcIdOd(std::string_view feature, bool in_its_plane, const Vec3& point,
             std::string_view method, MoveQuestions& ask, std::string& word, double& distance) {
  Located round;
  if (const int error = locate(feature, round)) return error;
  Vec3 place = point;
  if (in_its_plane)
    if (const int error = round.project(point, place)) return error;
  distance = length(place - round.point);
  int movement = distance <= round.radius ? kInsideOnArcs : kOutsideOnArcs;
  for (const int named : {kInside, kInsideOnArcs, kOutsideOnArcs})
    if (method == GetSwitch(named)) movement = named;
  if (method == GetSwitch(kAsk)) {
    const int choice = ask.movement(
        "INSIDE/OUTSIDE", format_text("  %s\n  Select the ICON for IS, IC, or OC movement",
                                      std::string(without_prefix(feature)).c_str()));
    if (choice < 0) return kErrAborted;
    movement = kInside + choice;
  }
  word = GetSwitch(movement);
  return kOk;
}

int CalcAngles(std::string_view feature, double offset_deg, std::array<double, 2>& angles_deg) {
  angles_deg = {kNoAngle, kNoAngle};
  CadFeatureRec record;
  if (const int error = FindCadFeature(feature, kAnyKind, record)) return error;
  if (const int error = CadCalcAngles(record, true, angles_deg)) return error;
  auto& [start, end] = angles_deg;
  if (end == kNoAngle) return kOk;
  // What were left would go around the other way, where there is no arc.
  if (2 * offset_deg >= CadMapDegOfArc(record).sweep_deg) {
    angles_deg = {kNoAngle, kNoAngle};
    error_details().error_text = "The arc is too short to leave out its ends";
    return kErrWithOwnText;
  }
  if ((start += offset_deg) > 360) start -= 360;
  if ((end -= offset_deg) < 0) end += 360;
  return kOk;
}

int RedrawFeature(std::string_view feature, bool shown) {
  CadFeatureRec record;
  if (const int error = FindCadFeature(feature, kAnyKind, record)) return error;
  shown ? CadHideOrDisplayToggle(record, true) : erase(record, kAlways);
  return kOk;
}

int PutPtInBuffer(int index, const Vec3& point, const Vec3& direction) {
  if (index < 0 || index >= kMaxHits) return index < 0 ? kErrBelowRange : kErrAboveRange;
  PutPtInBufferCt = index;
  if (index == 0)
    if (const int error = ResetPB()) return error;
  SetPoint& hit = GetPointAddr()[index] = {};
  point.copy_to(hit.xyz);
  direction.copy_to(hit.ijk);
  hit.tip_address = -1;
  return kOk;
}

int GetPlanePoints(std::string_view feature, MoveQuestions& ask, std::array<Vec3, 4>& points,
                   std::string& side) {
  if (PutPtInBufferCt < std::ssize(points) - 1) return kErrTooFewHits;
  CadFeatureRec record;
  if (const int error = FindCadFeature(feature, kAnyKind, record)) return error;
  if (record.comm_opt_num == op::kCadPoint) return kErrNoDirection;
  if (record.id != kCadPoint && record.id != kCadArc && record.id != kCadPlane)
    return kErrFeatureKind;
  Located plane = {CadStored2Display3(block(record, kFirst), kAsPoint),
                   MapToDisplayed(axis_of(record), kAsDirection)};
  // Before the question: a hit that is taken meanwhile would land in the buffer.
  for (std::size_t i = 0; i < points.size(); ++i)
    if (const int error = plane.project(GetPointAddr()[i].xyz, points[i])) return error;
  if (const int error =
          without_controller() ? ask_for_side(ask, plane.direction) : side_of_probe(ask, plane))
    return error;
  side = side_name(plane.direction);
  return kOk;
}

}  // namespace qt7::cad
