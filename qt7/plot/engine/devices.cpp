#include "qt7/plot/engine/devices.h"

#include <algorithm>

#include "qt7/foundation/log.h"
#include "qt7/foundation/text/units.h"
#include "qt7/plot/printers/printer_table.h"

namespace qt7::plot {
namespace {

constexpr Point kRasterDots = {1200, 1500}, kRasterMm = {202.8, 253.5};
constexpr Point kPlotterSteps = {10000, 7200};
constexpr double kStepsPerMm = 40.2, kStepsPerInch = 1021;

Point divided(Point size, double by) { return {size.x / by, size.y / by}; }

DeviceSize screen_size(Point display) {
  const double across = std::min(display.x / CRTXWIDTH, display.y / (CRTXHEIGHT * CRTXROUNDNESS));
  const Point millimetres = {display.x / across, display.y / (across * CRTXROUNDNESS)};
  return {display, millimetres, divided(millimetres, kMmPerInch)};
}

DeviceSize size_of(int device, Point display) {
  switch (device) {
    case kScreenDevice:
    case 3:
    case 5:
      return screen_size(display);
    case 1:
    case 4:
      return {kRasterDots, kRasterMm, divided(kRasterMm, kMmPerInch)};
    case 2:
      return {kPlotterSteps, divided(kPlotterSteps, kStepsPerMm),
              divided(kPlotterSteps, kStepsPerInch)};
    default:
      DeviceSize page;
      GetPageSizePX(device, page.dots.x, page.dots.y);
      GetPageSizeMM(device, page.millimetres.x, page.millimetres.y);
      GetPageSizeIN(device, page.inches.x, page.inches.y);
      return page;
  }
}

}  // namespace

DeviceSize Aspect2(int device, Point display_size) {
  const DeviceSize size = size_of(device, display_size);
  lprintf(trace::kFormPlot, "device %d: %g x %g dots on %g x %g mm\n", device, size.dots.x,
          size.dots.y, size.millimetres.x, size.millimetres.y);
  return size;
}

}  // namespace qt7::plot
