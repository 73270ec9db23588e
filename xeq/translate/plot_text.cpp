#include "xeq/translate/plot_text.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/plot/language/line_text.h"
#include "xeq/translate/reply.h"

namespace qt7 {
namespace {

constexpr double kMarginInches = 0.125;
constexpr double kSmallestWritten = 1e-6;

int thinnest_axis(const Vec3& size) {
  if (size[2] <= size[1] && size[2] <= size[0]) return plot::kViewXY;
  return size[1] <= size[0] ? plot::kViewZX : plot::kViewYZ;
}

}  // namespace

void Extents::widen(const Vec3& point) {
  for (int axis = 0; axis < 3; ++axis) {
    low[axis] = std::min(low[axis], point[axis]);
    high[axis] = std::max(high[axis], point[axis]);
  }
}

PlotText::PlotText(const TranslatorOptions& options, const Extents& extents) : options_(options) {
  const Vec3 margin = inches(kMarginInches) * Vec3(1, 1, 1);
  const Vec3 low = extents.low - margin, high = extents.high + margin;
  view_ = thinnest_axis(high - low);
  const Vec3 corner = plotted(low), size = plotted(high) - corner;
  scale_ = std::min(options.PlotW / size[0], options.PlotH / size[1]);
  fits_ = scale_ >= kSmallestWritten;

  add(plot::Window{options.ScanUnits, 0, 0, options.PlotW, options.PlotH});
  add(plot::Scale{scale_, scale_});
  add(plot::DataOffset{corner[0], corner[1]});
  has_font_ = !options.DefFont.empty();
  if (has_font_) add(plot::Font{options.DefFont});
  if (options.FGColor >= 0 && options.FGColor != plot::Pen().colour)
    add(plot::Colour{options.FGColor});
}

double PlotText::inches(double length) const {
  return options_.ScanUnits == plot::kInches ? length : length * kMmPerInch;
}

Vec3 PlotText::plotted(const Vec3& drawn) const {
  return options_.DXFToScanUnits({drawn[(view_ + 1) % 3], drawn[(view_ + 2) % 3], drawn[view_]});
}

void PlotText::add(const plot::Command& command) {
  const std::optional<std::string> line = plot::line_of(command);
  if (line) text_ += *line;
  fits_ = fits_ && line;
}

void PlotText::move_to(const Vec3& drawn) {
  const Vec3 at = plotted(drawn);
  add(plot::Move{at[0], at[1]});
}

void PlotText::line_to(const Vec3& drawn) {
  const Vec3 at = plotted(drawn);
  add(plot::Line{at[0], at[1]});
}

void PlotText::dot(const Vec3& drawn, double plot_radius) {
  const Vec3 at = plotted(drawn);
  add(plot::Arc{at[0], at[1], plot_radius, 0, D_360, 1});
}

void PlotText::text(const Vec3& drawn, const std::string& text) {
  if (!has_font_) add(plot::Font{plot::kUsualFont});
  has_font_ = true;
  const Vec3 at = plotted(drawn);
  add(plot::Text{at[0], at[1], text});
}

int PlotText::finish(const std::string& drawing_path, std::string& text) && {
  if (options_.PlotW <= 0 || options_.PlotH <= 0)
    return failure("PLOTWH must be above 0 to plot " + drawing_path);
  if (!fits_) return failure("Too large for a plot of the size PLOTWH: " + drawing_path);
  text = std::move(text_);
  return kOk;
}

}  // namespace qt7
