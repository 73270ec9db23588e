// The points of a VDA-FS file become a plot: a dot for a single one, a line through those of a set.
#include "qt7/foundation/error_codes.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/plot_text.h"
#include "xeq/vda/conversions.h"
#include "xeq/vda/reader.h"

namespace qt7::vda {
namespace {

constexpr double kDotRadiusInches = 0.05;

struct PointSets : Listener {
  std::vector<std::vector<Vec3>> sets;
  Extents extents;
  int count = 0;

  void points_end(const PointElement& read) override {
    sets.push_back(read.points);
    for (const Vec3& point : read.points) extents.widen(point);
    count += read.count;
  }
};

}  // namespace

int VDAToPlot(const TranslatorOptions& options, const ConversionPaths& paths) {
  PointSets read;
  if (const int bad = VDAReadEntireFile(paths.drawing, options.DXFUnits, read)) return bad;
  if (read.count == 0) return kErrDrawingEmpty;

  PlotText sheet(options, read.extents);
  for (const std::vector<Vec3>& points : read.sets) {
    if (points.size() == 1)
      sheet.dot(points[0], sheet.inches(kDotRadiusInches));
    else
      sheet.move_to(points[0]);
    for (std::size_t i = 1; i < points.size(); ++i) sheet.line_to(points[i]);
  }
  std::string text;
  if (const int bad = std::move(sheet).finish(paths.drawing, text)) return bad;
  const int written =
      write_output(paths.other, std::move(text), paths.drawing, "Could not create file: ");
  return written == kOk ? read.count : written;
}

int VDAToLLF(const TranslatorOptions& options, const ConversionPaths& paths) {
  PointSets read;
  const int status = VDAReadEntireFile(paths.drawing, options.DXFUnits, read);
  return status == kOk ? kErrDrawingEmpty : status;
}

}  // namespace qt7::vda
