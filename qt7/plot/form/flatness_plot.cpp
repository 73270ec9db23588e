// Flatness: the fitted plane seen askew, with a spike from each hit's place to its deviation.
#include <algorithm>
#include <cmath>

#include "qt7/plot/form/form_page.h"

namespace qt7::plot {
namespace {

constexpr double kLeft = 30, kFront = 310, kExtent = 285;
constexpr double kSlant = 0.5, kForeshortening = 0.6;
constexpr double kReach = 50;  // of the largest deviation, from the plane
constexpr int kGridSteps = 10;

// The rectangle around the hits, from its corner with the smallest x and y.
class SlantedPlane {
 public:
  explicit SlantedPlane(const std::vector<Triple>& points) {
    const auto [left, right] =
        std::ranges::minmax(points, {}, [](const Triple& p) { return p[0]; });
    const auto [near, far] = std::ranges::minmax(points, {}, [](const Triple& p) { return p[1]; });
    corner_ = {left[0], near[1]};
    size_ = {right[0] - left[0], far[1] - near[1]};
    if (size_ != Point())
      scale_ = {kExtent / (size_.x + kSlant * size_.y),
                kForeshortening * kExtent / (size_.y + kSlant * size_.x)};
  }

  Point place_of(const Triple& point) const {
    return place(point[0] - corner_.x, point[1] - corner_.y);
  }
  // Shares of the two sides, 0 to 1.
  Point at(double across, double back, double lift = 0) const {
    const Point on_plane = place(across * size_.x, back * size_.y);
    return {on_plane.x, on_plane.y - lift};
  }

 private:
  Point place(double dx, double dy) const {
    return {kLeft + scale_.x * (dx + kSlant * dy),
            kFront + scale_.y * (kSlant * (dx - size_.x) - dy)};
  }

  Point corner_, size_, scale_;
};

void draw_grid(FormPage& page, const SlantedPlane& plane) {
  page.pen(kFrameColour, kShortDashes);
  for (int n = 0; n <= kGridSteps; ++n) {
    const double share = 1.0 * n / kGridSteps;
    page.stroke({plane.at(0, share), plane.at(1, share)});
    page.stroke({plane.at(share, 0), plane.at(share, 1)});
  }
}

void flatness_tol_plane(FormPage& page, const SlantedPlane& plane, double lift) {
  page.pen(kOutColour, kLongDashes);
  page.stroke({plane.at(0, 0, lift), plane.at(1, 0, lift), plane.at(1, 1, lift),
               plane.at(0, 1, lift), plane.at(0, 0, lift)});
}

void draw_spikes(FormPage& page, const SlantedPlane& plane, const Deviations& deviations,
                 double magnification) {
  for (std::size_t n = 0; n < page.data.points.size(); ++n) {
    const double deviation = deviations.of_point[n];
    const Point foot = plane.place_of(page.data.points[n]);
    const Point tip = {foot.x, foot.y - magnification * deviation};
    const bool in_band = deviations.in_band(deviation);
    const int arrow = deviation > 0 ? kCaret : deviation < 0 ? kVee : kDot;
    page.pen(in_band ? kInColour : kOutColour);
    page.stroke({foot, tip});
    page.mark(deviations.is_extreme(n) ? kStar : in_band ? arrow : kDiagonalCross, tip);
  }
}

// The label stands at the middle tick and gives the value there.
void draw_scale(FormPage& page, Point right_corner, double length_mm, double magnification) {
  const double x = right_corner.x, length = length_mm * magnification;
  const double foot = std::min(right_corner.y, page.histogram_base() - kHistogramHeight - 28);
  page.pen(kFrameColour);
  page.stroke({{x, foot}, {x, foot - length}});
  for (const double y : {foot, foot - length / 2, foot - length})
    page.stroke({{x - 5, y}, {x + 5, y}});
  page.length_text({kHistogramLeft + 3, foot - length / 2}, length_mm / 2);
}

}  // namespace

void FlatnessPlot(FormPage& page) {
  std::vector<double> heights;
  for (const Triple& point : page.data.points)
    heights.push_back(point[2] - page.data.curfeat.xyz[2]);
  const Deviations deviations(std::move(heights), page.form_tolerance);
  const SlantedPlane plane(page.data.points);
  const double magnification = kReach / deviations.reach();

  draw_grid(page, plane);
  for (const double limit : {deviations.upper, deviations.lower})
    if (limit != 0) flatness_tol_plane(page, plane, limit * magnification);
  draw_spikes(page, plane, deviations, magnification);
  draw_scale(page, plane.at(1, 1), deviations.upper != 0 ? deviations.upper : deviations.reach(),
             magnification);
  page.plot_histogram(deviations);
  page.plot_readouts(kFlatnessText,
                     {kReadOutColumn + page.by_language(60, 45), 90, 120, kPageSize.x / 640});
}

}  // namespace qt7::plot
