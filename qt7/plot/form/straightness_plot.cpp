// Straightness: the hits along their fitted line, with their deviations magnified across it.
#include <algorithm>

#include "qt7/plot/form/form_page.h"

namespace qt7::plot {
namespace {

constexpr double kAxis = 60, kLeft = 70, kRight = 600, kCentreRow = 125;
constexpr double kReach = 45;  // of the largest deviation, from the line

void draw_axes(FormPage& page) {
  const double top = kCentreRow - kReach, bottom = kCentreRow + kReach;
  page.pen(kFrameColour);
  page.stroke({{kAxis, top}, {kAxis, bottom}});
  for (const double y : {top, bottom}) page.stroke({{kAxis - 5, y}, {kAxis + 5, y}});
  page.stroke({{kAxis - 5, kCentreRow}, {kRight, kCentreRow}});
}

}  // namespace

void StraightnessPlot(FormPage& page) {
  std::vector<Triple> points = page.data.points;
  std::ranges::sort(points);
  std::vector<double> across;
  for (const Triple& point : points) across.push_back(point[1] - page.data.curfeat.xyz[1]);
  const Deviations deviations(std::move(across), page.form_tolerance);

  const double length = points.back()[0] - points.front()[0];
  const auto row = [&](double deviation) {
    return kCentreRow - kReach * deviation / deviations.reach();
  };
  const auto place = [&](std::size_t n) {
    const double share = length == 0 ? 0 : (points[n][0] - points[0][0]) / length;
    return Point{kLeft + share * (kRight - kLeft), row(deviations.of_point[n])};
  };

  draw_axes(page);
  for (std::size_t n = 0; n < points.size(); ++n) {
    if (points.size() >= kFewestJoinedPoints) {
      page.pen(kInColour);
      // Hardly any are this close, so the profile mostly is a row of spokes, as inspectors know it.
      if (n > 0 && points[n][0] - points[n - 1][0] < 2 * deviations.mean)
        page.stroke({place(n - 1), place(n)});
      page.stroke({{place(n).x, kCentreRow}, place(n)});
    } else if (!deviations.is_extreme(n)) {
      page.mark_point(place(n), deviations.in_band(deviations.of_point[n]));
    }
  }
  page.pen(kOutColour, kLongDashes);
  for (const double limit : {deviations.upper, deviations.lower})
    if (limit != 0) page.stroke({{kLeft, row(limit)}, {kRight, row(limit)}});
  page.mark_extreme(place(deviations.imin), deviations.min_is_out());
  page.mark_extreme(place(deviations.imax), deviations.max_is_out());
  page.pen(kScaleColour);
  page.length_text({4, page.by_language(75, 85)}, 2 * deviations.reach());  // the whole axis

  page.plot_histogram(deviations);
  page.plot_readouts(kStraightnessText, {30, 200, 240, 1});
}

}  // namespace qt7::plot
