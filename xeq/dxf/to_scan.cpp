// The points of a drawing, or points along its curves, become a scan program.
#include <algorithm>

#include "xeq/dxf/chain.h"
#include "xeq/dxf/conversions.h"
#include "xeq/dxf/curves.h"
#include "xeq/translate/reply.h"

namespace qt7::dxf {
namespace {

constexpr double kJumpLimit = 10;  // in the scan's unit

int WriteScanFile(std::vector<Vec3>& points, double duplicate_distance,
                  const TranslatorOptions& options, const ConversionPaths& paths) {
  sort_points(points, duplicate_distance, options.ScanToDXFUnits(kJumpLimit));
  ScanText scan(options.ScanName, options);
  for (const Vec3& point : points)
    scan.add_point(options.DXFToScanUnits(point), options.probing_direction(point));
  return std::move(scan).write(paths.other, paths.drawing);
}

int too_many_points(const ConversionPaths& paths) {
  return failure("More than ten million points: " + paths.drawing);
}

double sample_count(const Curve& curve, double spacing) {
  return std::trunc(length_of(curve) / spacing - 0.5);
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
  return WriteScanFile(points, 0, options, paths);
}

int DXFCurvesToScan(const TranslatorOptions& options, const ConversionPaths& paths) {
  const double spacing = options.MinDistance;
  if (spacing <= 0) return failure("MINDISTANCE must be above 0 to scan " + paths.drawing);
  Drawing drawing;
  if (const int bad = read_drawing_in(options.DXFUnits != 0, paths.drawing,
                                      "Could not read DXF Curve file: ", drawing))
    return bad;
  std::vector<Curve> curves;
  double total_length = 0, total_count = 0;
  for (const Entity& entity : drawing.entities) {
    const Curve& curve = curves.emplace_back(curve_of(entity));
    total_length += length_of(curve);
    total_count += sample_count(curve, spacing);
  }
  if (total_length == 0) return failure("No DXF Curve data: " + paths.drawing);
  if (!(total_count <= kMostScanPoints)) return too_many_points(paths);

  // Points nearer to each other than any two of one curve are those of curves that overlap.
  std::vector<Vec3> points;
  double smallest_step = spacing;
  for (const Curve& curve : curves) {
    const int count = static_cast<int>(sample_count(curve, spacing));
    const std::size_t first = points.size();
    if (count > 0) sample(curve, count, points);
    for (std::size_t i = first + 1; i < points.size(); ++i)
      smallest_step = std::min(smallest_step, length(points[i] - points[i - 1]));
  }
  return WriteScanFile(points, smallest_step, options, paths);
}

}  // namespace qt7::dxf
