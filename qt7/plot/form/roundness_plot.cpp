// Roundness: the hits around their fitted circle, with their deviations magnified.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "qt7/plot/form/form_page.h"
#include "qt7/plot/printers/printer_table.h"

namespace qt7::plot {
namespace {

constexpr Point kCentre = {kPageSize.x * 160 / 640, 230};
constexpr double kRadius = 120;
constexpr double kReach = kPageSize.x * 30 / 640;  // of the largest deviation, from the circle
constexpr double kGapDeg = 30;                     // breaks the profile
constexpr double kDegPerRad = 180 / std::numbers::pi;

struct Hit {
  double angle_deg, deviation;
};

std::vector<Hit> hits_by_angle(const FormData& data) {
  std::vector<Hit> hits;
  for (const Triple& point : data.points) {
    const double dx = point[0] - data.curfeat.xyz[0], dy = point[1] - data.curfeat.xyz[1];
    const double angle_deg = std::atan2(dy, dx) * kDegPerRad;
    hits.push_back(
        {angle_deg < 0 ? angle_deg + 360 : angle_deg, std::hypot(dx, dy) - data.curfeat.scn[0]});
  }
  std::ranges::stable_sort(hits, {}, &Hit::angle_deg);
  return hits;
}

struct Profile {
  FormPage& page;
  const std::vector<Hit>& hits;
  const Deviations& deviations;
  double magnification = kReach / deviations.reach();

  Point place(const Hit& hit) const {
    const double radius = kRadius + magnification * hit.deviation;
    return {kCentre.x + radius * std::cos(hit.angle_deg / kDegPerRad),
            kCentre.y - CRTXROUNDNESS * radius * std::sin(hit.angle_deg / kDegPerRad)};
  }

  // The extreme ones get their stars later.
  void mark_point(const Hit& hit) const {
    if (hit.angle_deg != hits[deviations.imin].angle_deg &&
        hit.angle_deg != hits[deviations.imax].angle_deg)
      page.mark_point(place(hit), deviations.in_band(hit.deviation));
  }

  void join_points() const {
    bool line_led_to_last = true;
    for (std::size_t n = 0; n < hits.size(); ++n) {
      const bool joined = n > 0 && hits[n].angle_deg - hits[n - 1].angle_deg < kGapDeg;
      if (!joined && !line_led_to_last) mark_point(hits[n - 1]);
      page.pen(kInColour);
      joined ? page.stroke({place(hits[n - 1]), place(hits[n])}) : page.move(place(hits[n]));
      page.line_to(place({hits[n].angle_deg, 0}));
      line_led_to_last = joined;
    }
    if (!line_led_to_last) mark_point(hits.back());
    page.pen(kInColour);
    if (hits.back().angle_deg - hits.front().angle_deg > 360 - kGapDeg)
      page.stroke({place(hits.back()), place(hits.front())});
  }

  void draw() const {
    if (hits.size() >= kFewestJoinedPoints)
      join_points();
    else
      for (const Hit& hit : hits) mark_point(hit);
    page.mark_extreme(place(hits[deviations.imin]), deviations.min_is_out());
    page.mark_extreme(place(hits[deviations.imax]), deviations.max_is_out());
    page.pen(kOutColour);
    for (const double limit : {deviations.upper, deviations.lower})
      if (limit != 0) page.circle(kCentre, kRadius + magnification * limit);
  }
};

// From tick to tick is as much as the label says.
void draw_scale(FormPage& page, double length_mm) {
  const Point start = {kCentre.x - 1.5 * kReach, kCentre.y - kReach / 2};
  page.stroke({start, {start.x + 3 * kReach, start.y}});
  for (const double x : {start.x + kReach, start.x + 2 * kReach})
    page.stroke({{x, start.y + kReach / 8}, {x, start.y - kReach / 8}});
  page.length_text({start.x, start.y - 7}, length_mm);
}

}  // namespace

void RoundnessPlot(FormPage& page) {
  const std::vector<Hit> hits = hits_by_angle(page.data);
  std::vector<double> radial;
  for (const Hit& hit : hits) radial.push_back(hit.deviation);
  const Deviations deviations(std::move(radial), page.form_tolerance);

  page.pen(kFrameColour);
  page.mark(kCross, kCentre);
  draw_scale(page, deviations.reach());
  page.circle(kCentre, kRadius);
  Profile{page, hits, deviations}.draw();
  page.plot_histogram(deviations);
  page.plot_readouts(kRoundnessText,
                     {kReadOutColumn - page.by_language(0, 15), 90, 120, kPageSize.x / 640});
}

}  // namespace qt7::plot
