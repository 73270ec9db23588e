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

std::vector<Vec3> probing_directions(const std::vector<Vec3>& points,
                                     const TranslatorOptions& options) {
  std::vector<Vec3> directions;
  for (const Vec3& point : points) directions.push_back(options.probing_direction(point));
  return directions;
}

int WriteScanFile(const std::vector<Vec3>& points, const std::vector<Vec3>& directions,
                  const TranslatorOptions& options, const ConversionPaths& paths) {
  ScanText scan(options.ScanName, options);
  for (std::size_t i = 0; i < points.size(); ++i)
    scan.add_point(options.DXFToScanUnits(points[i]), directions[i]);
  return std::move(scan).write(paths.other, paths.drawing);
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
  return WriteScanFile(points, probing_directions(points, options), options, paths);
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
  double count = 0;
  for (const Outline& outline : outlines)
    for (const Stretch& stretch : outline) count += stretch.count;
  if (!(count <= kMostScanPoints)) return too_many_points(paths);
  const std::vector<Vec3> points = points_along(outlines, tolerance);
  std::vector<Vec3> directions = probing_directions(points, options);
  turn_square(curves, points, tolerance, in_other_unit(kBesideMm, 0, options.DXFUnits), directions);
  return WriteScanFile(points, directions, options, paths);
}

}  // namespace qt7::dxf
