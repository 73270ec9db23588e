// The points and curves of an IGES file become a scan program that measures along them.
#include <cstdio>

#include "iges/conversions.h"
#include "iges/curve_points.h"
#include "iges/segments.h"
#include "iges/source_file.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/reply.h"

namespace qt7::iges {
namespace {

constexpr double kLargestCoordinate = 1e14;
constexpr std::size_t kLeastPointsOfPiece = 3;  // between two interruptions

struct Samples {
  std::vector<Vec3> points;
  std::vector<Segment> segments;
};

// Distances are compared between the points as the scan will show them.
bool round_as_written(Vec3& point) {
  for (double& coordinate : point.v) {
    if (!(std::abs(coordinate) < kLargestCoordinate)) return false;
    coordinate = leading_number(fixed_number(coordinate));
  }
  return true;
}

// A length of the file in the scan's unit.
double unit_of(const SourceFile& source, const Options& options) {
  const Units units = source.units();
  const std::string_view system = SUnits[options.scan.ScanUnits];
  if (units.system.empty() || units.system == system) return units.Umult;
  return units.system == SUnits[0] ? units.Umult / kMmPerInch : units.Umult * kMmPerInch;
}

int sample(SourceFile& source, const Options& options, Samples& samples) {
  constexpr int32_t kTypes[] = {kPoint, kLine, kCircularArc, kConicArc};
  const double unit = unit_of(source, options);
  const bool curves_too = options.conversion == Conversion::CURVESTOSCAN;
  const auto add = [&](const IgesEntity& entity, const Placement& placement) {
    const std::optional<Curve> curve = curve_of(entity, placement);
    if (!curve) return 0;
    const Spread spread = spread_along(*curve, options.MinDist / unit, options.EdgeOffset / unit);
    if (!(static_cast<double>(samples.points.size()) + spread.count <= kMostScanPoints))
      return source.refuse(entity.de, "more than ten million points");
    samples.segments.push_back({samples.points.size(), static_cast<std::size_t>(spread.count)});
    for (double step = 0; step < spread.count; ++step) {
      Vec3 point = unit * curve->point_after(spread.first + step * spread.step);
      if (!round_as_written(point)) return source.refuse(entity.de, "its values are too large");
      samples.points.push_back(point);
    }
    return 0;
  };
  return source.each_entity(std::span(kTypes).first(curves_too ? std::size(kTypes) : 1), add);
}

void write_segments(const Samples& samples, const Options& options, ScanText& scan) {
  const std::vector<Segment> path = sort_segments(samples.segments, samples.points);
  std::size_t pending = 0;
  for (std::size_t i = 0; i < path.size(); ++i) {
    for (std::size_t step = 0; step < path[i].count; ++step)
      scan.add_point(samples.points[path[i].point(step)], options.DirPt);
    pending += path[i].count;
    const bool enough_follow =
        i + 2 < path.size() || path[(i + 1) % path.size()].count >= kLeastPointsOfPiece;
    if (options.DoInterrupt && pending >= kLeastPointsOfPiece && enough_follow) {
      scan.add_line(" SCAN/INTERRUPT;");
      pending = 0;
    }
  }
}

}  // namespace

int iges_to_scan(const Options& options) {
  if (options.conversion == Conversion::CURVESTOSCAN && options.MinDist <= 0)
    return failure("MINDISTANCE must be greater than 0: " + options.path);
  // The probe would go straight from each point to the next, along the surface.
  if (length(options.DirPt) == 0)
    return failure("The probing direction (DIRPT) is 0, 0, 0: " + options.path);
  SourceFile source;
  std::string path;
  Samples samples;
  if (const int bad = source.open(options)) return bad;
  if (const int bad = part_file(options.part, options.program, kScanFile, path)) return bad;
  if (const int bad = sample(source, options, samples)) return bad;

  ScanText scan(options.program, options.scan);
  write_segments(samples, options, scan);
  const int points = std::move(scan).write(path, source.path());
  if (points != kErrDrawingEmpty) return points;
  // Operators know this text, though the points no longer pass through that file.
  std::puts("No data in file /u/tmp/IGESDropFile");
  return 0;
}

}  // namespace qt7::iges
