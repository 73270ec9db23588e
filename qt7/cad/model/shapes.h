// The geometry of CAD features, in stored coordinates.
#pragma once
#include "qt7/cad/model/records.h"

namespace qt7::cad {

enum Block { kFirst = 0, kAxis = 1, kSecond = 2 };

inline Vec3 block(const CadFeatureRec& record, int index) { return record.shape.block[index].xyz; }
void set_point(CadFeatureRec& record, int index, const Vec3& point);
void set_direction(CadFeatureRec& record, const Vec3& direction);
void set_reference(CadFeatureRec& record, int index, std::string_view name);

Vec3 unit(Vec3 direction);  // 0, 0, 0 for one without length
inline Vec3 axis_of(const CadFeatureRec& record) { return unit(block(record, kAxis)); }

// The direction of a line, cylinder or cone from its two ends; a cone's points to the narrow one.
// When the axis of a partial one turns over, its angles change so that its surface stays in place.
void follow_ends(CadFeatureRec& record);
// The size of the symbol of a point or plane.
void CadUpdatePlaneSymbol(CadFeatureRec& record);

// A line with a direction only is as long as its line table says.
inline bool has_direction_only(const CadFeatureRec& line) {
  return line.comm_opt_num == op::kCadLinev || line.comm_opt_num == op::kCadLinerp;
}
Vec3 second_point(const CadFeatureRec& record, Tables& tables);

bool is_in_inches(const CadPolyline& polyline);
// Whether the coordinates in its file are those that are displayed now.
bool counts_as_displayed(const CadPolyline& polyline);
// As far as its file can be read: 0, kErrOpen or kErrInputNoNumber.
[[nodiscard]] int read_vertices(const CadFeatureRec& polyline, std::vector<Vec3>& vertices);

double direction_deg(const Vec3& offset);  // of x and y, from 0 to below 360

// From start counter-clockwise over sweep.
struct Span {
  static Span between(double start_deg, double end_deg);  // equal: all around
  bool is_full() const { return sweep_deg == 360; }
  bool contains(double angle_deg) const;

  double start_deg, sweep_deg;
};
inline Span CadMapDegOfArc(const CadFeatureRec& record) {
  return Span::between(record.shape.SA, record.shape.EA);
}

// A circle whose angles count in the frame that the arbitrary-axis rule gives its normal.
struct Ring {
  Ring(const Vec3& centre, const Vec3& normal, double radius);
  explicit Ring(const CadFeatureRec& record);  // the first one of a feature

  Vec3 towards(double angle_deg) const;
  Vec3 at(double angle_deg) const { return centre + radius * towards(angle_deg); }
  double angle_deg(const Vec3& point) const;

  Vec3 centre, x, y, normal;
  double radius;
};
// Angles in statements count in the frame of the displayed normal, those of a record in the frame
// of the stored one.
void angles_to_displayed(CadFeatureRec& record);
void angles_from_displayed(CadFeatureRec& record);

// Of cylinders, and of cones that have two ends.
std::optional<Ring> second_ring(const CadFeatureRec& record);

bool is_face_on(const Vec3& normal);
// A span of a ring as it looks from above the x y plane of a system; `map` takes directions there.
Span seen_from_above(const Ring& ring, const Span& span, Vec3 (*map)(const Vec3&, Quantity));

// Start and end in the displayed x y plane. With open_when_full a full circle has no end.
inline constexpr double kNoAngle = 999;
[[nodiscard]] int CadCalcAngles(const CadFeatureRec& record, bool open_when_full,
                                std::array<double, 2>& angles_deg);
// Puts the start (0) or the end (1) where CadCalcAngles then gives this angle. From above an
// upright plane shows none, and there it counts as in the feature's statement.
void put_angle(CadFeatureRec& record, int end, double angle_deg);

}  // namespace qt7::cad
