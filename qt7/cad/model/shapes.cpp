#include "qt7/cad/model/shapes.h"

#include <algorithm>

#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/text/model_files.h"
#include "qt7/plot/language/entity_axes.h"

namespace qt7::cad {
namespace {

constexpr double kUsualSymbolSize = 0.25;  // in the model's unit
constexpr double kFaceOn = 0.005;

double within_circle(double angle_deg) {
  const double rest = std::fmod(angle_deg, 360);
  if (std::abs(rest) < D_EN09) return 0;
  return rest < 0 ? rest + 360 : rest;
}

// The record's angles still count in the frame that its ring had before.
void keep_surface(const Ring& before, CadFeatureRec& record) {
  const Ring ring(record);
  const Span span = CadMapDegOfArc(record);
  const bool same_frame = length(ring.x - before.x) + length(ring.y - before.y) < D_EN06;
  if (same_frame || span.is_full()) return;
  const bool turned_over = dot(ring.normal, before.normal) < 0;
  const double first = span.start_deg + (turned_over ? span.sweep_deg : 0);
  record.shape.SA = ring.angle_deg(ring.centre + before.towards(first));
  record.shape.EA = within_circle(record.shape.SA + span.sweep_deg);
}

// Of the stored frame, seen in the displayed one.
double turn_of_frame_deg(const CadFeatureRec& record) {
  const Vec3 normal = axis_of(record);
  if (length(normal) == 0) return 0;
  const Ring stored({}, normal, 1), displayed({}, MapToDisplayed(normal, kAsDirection), 1);
  return displayed.angle_deg(MapToDisplayed(stored.x, kAsDirection));
}

void turn_angles(CadShape& shape, double by_deg, bool mirrored) {
  const Span span = Span::between(shape.SA, shape.EA);
  if ((by_deg == 0 && !mirrored) || span.is_full()) return;
  shape.SA = within_circle(by_deg + (mirrored ? -shape.EA : shape.SA));
  shape.EA = within_circle(shape.SA + span.sweep_deg);
}

}  // namespace

void set_point(CadFeatureRec& record, int index, const Vec3& point) {
  record.shape.sw[index] = CadShape::kPoint;
  point.copy_to(record.shape.block[index].xyz);
}

void set_direction(CadFeatureRec& record, const Vec3& direction) {
  record.shape.sw[kAxis] = CadShape::kDirection;
  direction.copy_to(record.shape.block[kAxis].xyz);
}

void set_reference(CadFeatureRec& record, int index, std::string_view name) {
  record.shape.sw[index] = CadShape::kReference;
  record.shape.block[index].name = name;
}

Vec3 unit(Vec3 direction) { return normalise(direction) == kOk ? direction : Vec3(); }

void follow_ends(CadFeatureRec& record) {
  const Vec3 along = block(record, kSecond) - block(record, kFirst);
  const bool backwards = record.id == kCadCone && record.shape.D1 <= record.shape.D2;
  const Ring before(record);
  const bool had_axis = record.shape.sw[kAxis] == CadShape::kDirection;
  record.shape.sw[kSecond] = CadShape::kPoint;
  set_direction(record, unit(backwards ? -along : along));
  if (had_axis && kind_of(record.id).has(Kind::kAngles)) keep_surface(before, record);
}

void CadUpdatePlaneSymbol(CadFeatureRec& record) {
  Tables tables;
  const CadLineTable* table = tables.line_table_of(record);
  CadShape& shape = record.shape;
  shape.D1 = table ? table->size : kUsualSymbolSize * (state().CadUnits ? kMmPerInch : 1);
  if (record.id == kCadPoint) shape.D1 /= 2;
  shape.SA = 0;
  shape.EA = 360;
  shape.fill = -1;
}

Vec3 second_point(const CadFeatureRec& record, Tables& tables) {
  if (record.id != kCadLine || !has_direction_only(record)) return block(record, kSecond);
  const CadLineTable* table = tables.line_table_of(record);
  return block(record, kFirst) + (table ? table->size : 0) * axis_of(record);
}

bool is_in_inches(const CadPolyline& polyline) {
  if (polyline.unit != CadPolyline::kNotSaid) return polyline.unit == CadPolyline::kInch;
  return state().CadPolyUnits.value_or(state().CadUnits);
}

bool counts_as_displayed(const CadPolyline& polyline) {
  const Vec3 corners[] = {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  return std::ranges::all_of(corners, [&](const Vec3& corner) {
    const Vec3 displayed = MapToDisplayed(out_of(polyline.frame, corner, kAsPoint), kAsPoint);
    return length(displayed - corner) < D_EN09;
  });
}

int read_vertices(const CadFeatureRec& polyline, std::vector<Vec3>& vertices) {
  vertices.clear();
  std::string bytes;
  if (read_file(polyline.polyline.path, bytes) != kOk) return kErrOpen;
  const double unit_mm = is_in_inches(polyline.polyline) ? kMmPerInch : 1;
  for (std::size_t at = 0; at < bytes.size();) {
    const std::size_t end = std::min(bytes.find('\n', at), bytes.size());
    const auto point = point_of_line(bytes.substr(at, end - at));
    if (!point) return kErrInputNoNumber;
    const auto [x, y, z] = *point;
    vertices.push_back(out_of(polyline.polyline.frame, unit_mm * Vec3(x, y, z), kAsPoint));
    at = end + 1;
  }
  return kOk;
}

double direction_deg(const Vec3& offset) {
  return within_circle(std::atan2(offset[1], offset[0]) * RADI);
}

Span Span::between(double start_deg, double end_deg) {
  if (!std::isfinite(end_deg - start_deg)) return {0, 360};
  const double sweep = within_circle(end_deg - start_deg);
  return {start_deg, sweep == 0 ? 360 : sweep};
}

bool Span::contains(double angle_deg) const {
  return within_circle(angle_deg - start_deg) <= sweep_deg + D_EN09;
}

Ring::Ring(const Vec3& its_centre, const Vec3& its_normal, double its_radius)
    : centre(its_centre), radius(its_radius) {
  const plot::EntityAxes axes = plot::TKdx3_arb_axis({its_normal[0], its_normal[1], its_normal[2]});
  x = axes.x.data();
  y = axes.y.data();
  normal = axes.z.data();
}

Ring::Ring(const CadFeatureRec& record)
    : Ring(block(record, kFirst), block(record, kAxis), record.shape.D1 / 2) {}

Vec3 Ring::towards(double angle_deg) const {
  return std::cos(angle_deg * CCDEGTORAD) * x + std::sin(angle_deg * CCDEGTORAD) * y;
}

double Ring::angle_deg(const Vec3& point) const {
  return direction_deg({dot(point - centre, x), dot(point - centre, y), 0});
}

void angles_to_displayed(CadFeatureRec& record) {
  turn_angles(record.shape, turn_of_frame_deg(record), displayed_is_mirrored());
}
void angles_from_displayed(CadFeatureRec& record) {
  const bool mirrored = displayed_is_mirrored();
  turn_angles(record.shape, (mirrored ? 1 : -1) * turn_of_frame_deg(record), mirrored);
}

std::optional<Ring> second_ring(const CadFeatureRec& record) {
  const bool has_two =
      record.id == kCadCylinder || (record.id == kCadCone && record.comm_opt_num != op::kCadConev);
  if (!has_two) return std::nullopt;
  const double diameter = record.id == kCadCone ? record.shape.D2 : record.shape.D1;
  return Ring(block(record, kSecond), block(record, kAxis), diameter / 2);
}

bool is_face_on(const Vec3& normal) {
  return std::abs(normal[0]) <= kFaceOn && std::abs(normal[1]) <= kFaceOn;
}

Span seen_from_above(const Ring& ring, const Span& span, Vec3 (*map)(const Vec3&, Quantity)) {
  const bool from_behind =
      cross(map(ring.x, kAsDirection), map(ring.y, kAsDirection))[2] < -kFaceOn;
  const double first = span.start_deg + (from_behind ? span.sweep_deg : 0);
  return {direction_deg(map(ring.towards(first), kAsDirection)), span.sweep_deg};
}

int CadCalcAngles(const CadFeatureRec& record, bool open_when_full,
                  std::array<double, 2>& angles_deg) {
  angles_deg = {kNoAngle, kNoAngle};
  if (!kind_of(record.id).has(Kind::kAngles)) return kErrFeatureKind;
  const Ring ring(record);
  const Span span = seen_from_above(ring, CadMapDegOfArc(record), MapToDisplayed);
  angles_deg[0] = span.start_deg;
  const double end = span.start_deg + span.sweep_deg;
  if (!(span.is_full() && open_when_full)) angles_deg[1] = end > 360 + D_EN09 ? end - 360 : end;
  return kOk;
}

void put_angle(CadFeatureRec& record, int end, double angle_deg) {
  std::array<double, 2> angles_deg;
  if (CadCalcAngles(record, false, angles_deg) != kOk || angles_deg[end] == angle_deg) return;
  const Ring ring(record);
  const Vec3 x = MapToDisplayed(ring.x, kAsDirection), y = MapToDisplayed(ring.y, kAsDirection);
  const double turn = cross(x, y)[2];
  CadShape& shape = record.shape;
  if (std::abs(turn) <= kFaceOn) {
    angles_to_displayed(record);
    (end == 0 ? shape.SA : shape.EA) = angle_deg;
    return angles_from_displayed(record);
  }
  angles_deg[end] = angle_deg;
  const Span seen = Span::between(angles_deg[0], angles_deg[1]);
  const double start_rad = seen.start_deg * CCDEGTORAD;
  const Vec3 start = (turn < 0 ? -1 : 1) * Vec3(std::cos(start_rad), std::sin(start_rad), 0);
  const double first = direction_deg({cross(start, y)[2], cross(x, start)[2], 0});
  shape.SA = within_circle(first - (turn < 0 ? seen.sweep_deg : 0));
  shape.EA = within_circle(shape.SA + seen.sweep_deg);
}

}  // namespace qt7::cad
