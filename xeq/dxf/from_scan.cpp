// The points of a scan program become the points of a drawing.
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/paths.h"
#include "xeq/dxf/conversions.h"
#include "xeq/dxf/drawing.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/program_reader.h"
#include "xeq/translate/reply.h"

namespace qt7::dxf {

int ScanToDXF(const TranslatorOptions& options, const ConversionPaths& paths) {
  const std::vector<std::string> head = origin_comments(paths.drawing, paths.other);
  std::vector<Vec3> points;
  bool inches = options.ScanUnits != 0;
  const auto take_point = [&](const Statement& statement) {
    if (const auto measured = statement.measured()) points.push_back(measured->point);
    return kOk;
  };
  if (const int bad = read_scan_and_unit(paths.other, inches, take_point)) return bad;
  const int count = static_cast<int>(points.size());
  if (count == 0 && file_exists(paths.drawing)) return 0;  // for the caller that is a failure
  const std::string refusal = "Could not write DXF file: ";
  if (const int bad =
          write_output(paths.drawing, drawing_text(points, inches, head), paths.other, refusal))
    return failure(GetError(bad).insert(refusal.size() + paths.drawing.size(),
                                        " - TotalPoints = " + std::to_string(count)));
  return count;
}

}  // namespace qt7::dxf
