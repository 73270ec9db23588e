// The points of a drawing, or points along its curves, become a scan program.
#include <algorithm>
#include <cstdio>

#include "xeq/dxf/approach.h"
#include "xeq/dxf/chain.h"
#include "xeq/dxf/conversions.h"
#include "xeq/dxf/outlines.h"
#include "xeq/translate/reply.h"

namespace qt7::dxf {
namespace {

constexpr double kJumpLimit = 10;      // in the scan's unit
constexpr double kSamePlaceMm = 0.05;  // between the ends of curves that meet
constexpr double kBesideMm = 2;        // a wall that the ball would touch, too
constexpr double kRoomMm = 2.5;        // from the wall to a ball's centre, with some to spare

// A flat drawing is probed within its plane. From above it isn't: so faces are touched.
std::optional<ProbeStand> stand_in_plane(const std::vector<Curve>& curves, double tolerance,
                                         const TranslatorOptions& options) {
  const int axis = largest_component(options.RefFeatIJK);
  double low = HUGE_VAL, high = -HUGE_VAL;
  for (const Curve& curve : curves) {
    for (const Piece& piece : curve) {
      for (const Vec3& point : piece.extremes()) {
        low = std::min(low, point[axis]);
        high = std::max(high, point[axis]);
      }
    }
  }
  ProbeStand stand = {options.DirPt, {}, in_other_unit(kRoomMm, 0, options.DXFUnits)};
  stand.up[axis] = options.RefFeatIJK[axis] < 0 ? -1 : 1;
  stand.place[axis] = low;
  const bool is_above = dot(options.DirPt - stand.place, stand.up) > tolerance;
  if (high - low > tolerance || is_above) return {};
  return stand;
}

int WriteScanFile(const std::vector<Touch>& touches, const TranslatorOptions& options,
                  const ConversionPaths& paths) {
  ScanText scan(options.ScanName, options);
  for (const Touch& touch : touches) scan.add_point(options.DXFToScanUnits(touch.place), touch.way);
  return std::move(scan).write(paths.other, paths.drawing);
}

// Completes the touches that have no direction yet: they lead away from the place.
void come_from(const Vec3& place, const std::vector<Curve>& curves, double tolerance,
               TranslatorOptions options, std::vector<Touch>& touches) {
  options.DirPt = place;
  std::vector<Touch*> open;
  std::vector<Vec3> points, directions;
  for (Touch& touch : touches) {
    if (length(touch.way) > 0) continue;
    open.push_back(&touch);
    points.push_back(touch.place);
    directions.push_back(options.probing_direction(touch.place));
  }
  turn_square(curves, points, tolerance, in_other_unit(kBesideMm, 0, options.DXFUnits), directions);
  for (std::size_t i = 0; i < open.size(); ++i) open[i]->way = directions[i];
}

int too_many_points(const ConversionPaths& paths) {
  return failure("More than ten million points: " + paths.drawing);
}

}  // namespace

int DXFPointsToScan(const TranslatorOptions& options, const ConversionPaths& paths) {
  Drawing drawing;
  if (const int bad = read_drawing_in(options.DXFUnits != 0, paths.drawing,
                                      "Could not read DXF Point file: ", drawing))
    return bad;
  std::vector<Vec3> points;
  for (const Entity& entity : drawing.entities)
    if (entity.type == Type::kPoint) points.push_back(entity.point);
  if (points.size() > kMostScanPoints) return too_many_points(paths);
  sort_points(points, options.ScanToDXFUnits(kJumpLimit));
  std::vector<Touch> touches;
  for (const Vec3& point : points) touches.push_back({point, options.probing_direction(point)});
  return WriteScanFile(touches, options, paths);
}

int DXFCurvesToScan(const TranslatorOptions& options, const ConversionPaths& paths) {
  const double spacing = options.MinDistance;
  if (spacing <= 0) return failure("MINDISTANCE must be above 0 to scan " + paths.drawing);
  Drawing drawing;
  if (const int bad = read_drawing_in(options.DXFUnits != 0, paths.drawing,
                                      "Could not read DXF Curve file: ", drawing))
    return bad;
  std::vector<Curve> curves;
  for (const Entity& entity : drawing.entities)
    if (Curve curve = curve_of(entity); length_of(curve) > 0) curves.push_back(std::move(curve));
  if (curves.empty()) return failure("No DXF Curve data: " + paths.drawing);

  tell_left_out(drawing);

  // Points are always farther from each other than this.
  const double tolerance = std::min(in_other_unit(kSamePlaceMm, 0, options.DXFUnits), spacing / 4);
  const std::vector<Outline> outlines = outlines_of(curves, spacing, tolerance);
  if (outlines.size() > 1) std::printf("OUTLINES: %zu outlines\n", outlines.size());
  double count = 0;
  for (const Outline& outline : outlines)
    for (const Stretch& stretch : outline) count += stretch.count;
  if (!(count <= kMostScanPoints)) return too_many_points(paths);
  const std::optional<ProbeStand> in_plane = stand_in_plane(curves, tolerance, options);
  std::vector<Touch> touches = touches_along(outlines, tolerance, in_plane);
  come_from(in_plane ? in_plane->place : options.DirPt, curves, tolerance, options, touches);
  return WriteScanFile(touches, options, paths);
}

}  // namespace qt7::dxf
