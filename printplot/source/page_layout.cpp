#include "printplot/source/page_layout.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qt7/foundation/text/units.h"

namespace qt7::driver {
namespace {

using plot::Point;

constexpr double kPixelsPerInch = 100;  // about a screen's, so that a plotter's letters fit too

Point printable_dots(const Printer& printer) {
  const PaperSize& paper = printer.paper;
  return {printer.definition.x_resolution * (paper.width - paper.unprintable_width),
          printer.definition.y_resolution * (paper.height - paper.unprintable_height)};
}

void set_dots_per_inch(plot::Transform& transform, Point dots) {
  transform.set_dots_per_mm({dots.x / kMmPerInch, dots.y / kMmPerInch});
  transform.dots_per_unit[plot::kPixels] = {dots.x / kPixelsPerInch, dots.y / kPixelsPerInch};
}

}  // namespace

PageLayout fit_to_page(const Printer& printer, bool turned, const plot::Window& window) {
  PageLayout page;
  page.printable = printable_dots(printer);
  Point per_inch = {1.0 * printer.definition.x_resolution, 1.0 * printer.definition.y_resolution};
  if (turned) {
    std::swap(page.printable.x, page.printable.y);
    std::swap(per_inch.x, per_inch.y);
  }
  // An image has a dot for the first edge and one for the last.
  Point room = page.printable;
  if (printer.definition.kind != kPenPlotter)
    room = {std::max(std::floor(room.x) - 1, 0.0), std::max(std::floor(room.y) - 1, 0.0)};

  page.painter.range_size = {std::trunc(window.width), std::trunc(window.height)};
  plot::Transform& transform = page.painter.transform;
  transform.unit = window.unit;
  set_dots_per_inch(transform, per_inch);
  const Point natural = transform.size(window.width, window.height);
  page.GSF = std::min(room.x / (natural.x + 1), room.y / (natural.y + 1));
  set_dots_per_inch(transform, {per_inch.x * page.GSF, per_inch.y * page.GSF});

  const Point fitted = transform.size(window.width, window.height);
  page.Width = plot::dround(std::max(fitted.x, std::floor((natural.x + 1) * page.GSF)));
  page.Height = plot::dround(std::max(fitted.y, std::floor((natural.y + 1) * page.GSF)));
  transform.bottom_row = page.Height;
  return page;
}

int dots_of_line(const Printer& printer) {
  return plot::dround(std::floor(printable_dots(printer).x));
}

}  // namespace qt7::driver
