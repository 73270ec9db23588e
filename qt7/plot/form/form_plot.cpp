#include "qt7/plot/form/form_plot.h"

#include <unistd.h>

#include <algorithm>
#include <ctime>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/plot/form/form_page.h"

namespace qt7::plot {
namespace {

constexpr double kMargin = 50;  // from the screen's corner

// Gone again, however the plot ends.
struct TemporaryFile {
  TemporaryFile() {
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    char name[32];
    std::strftime(name, sizeof name, "/u/tmp/P%y%m%d%H%M%S.", localtime_r(&now, &local));
    path = name + std::to_string(getpid());
  }
  ~TemporaryFile() { remove_file(path); }
  std::string path;
};

// The page keeps its share of the screen.
Point page_pixel(Point display, int unit) {
  const double factor = std::min(display.x / kSmallestDisplay.x, display.y / kSmallestDisplay.y);
  const Point size = Aspect2(kScreenDevice, display).in(unit);
  return {factor * size.x / display.x, factor * size.y / display.y};
}

int draw(const FormData& data, const FormRequest& request, const std::string& file,
         PlotScreen& screen) {
  int32_t always_writes = 1;
  Engine plot(screen, always_writes);
  const bool shown = request.output != kFormOnPrinter;
  const int unit = unit_modes().inch ? kInches : kMillimetres;
  const Point pixel = page_pixel(shown ? plot.display_size() : kSmallestDisplay, unit);
  const Opening opening = {.window = {unit, kMargin * pixel.x, kMargin * pixel.y,
                                      kPageSize.x * pixel.x, kPageSize.y * pixel.y},
                           .device = shown ? kScreenDevice : kFirstPrinterDevice,
                           .file = file,
                           .style = {.waits = true, .is_form = true}};
  if (const int error = plot.open(opening)) return error;
  FormPage page(plot, pixel, data, request.tolerance_mm);
  page.DrawBorder();
  if (kind_of(data.curfeat) == kCircle) RoundnessPlot(page);
  if (kind_of(data.curfeat) == kPlane) FlatnessPlot(page);
  if (kind_of(data.curfeat) == kLine) StraightnessPlot(page);
  return plot.close(false);
}

}  // namespace

int FormMain(const FormRequest& request, PlotScreen& screen, const Engine& other) {
  FormData data;
  if (const int error = read_form_data(request.data_file, data)) return error;
  if (request.output != kFormOnPrinter && other.IsInitialized()) return kErrOpen;
  if (other.file().writes_to(request.plot_file)) return kErrPlotBeingWritten;
  if (request.output <= kFormOnScreen) return draw(data, request, request.plot_file, screen);
  std::optional<TemporaryFile> temporary;
  const std::string& file =
      request.plot_file.empty() ? temporary.emplace().path : request.plot_file;
  if (const int error = draw(data, request, file, screen)) return error;
  return request.print(file, temporary.has_value());
}

}  // namespace qt7::plot
