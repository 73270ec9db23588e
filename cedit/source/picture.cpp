#include "cedit/source/picture.h"

#include <algorithm>
#include <cmath>

#include "qt7/plot/language/clipping.h"

namespace qt7::cedit {
namespace {

constexpr int kMargin = 3, kAxisRoom = 20, kArrow = 5, kHalfMarker = 3, kReach = 6;

DataWindow extent_of(std::span<const Point> points, const View& view) {
  if (points.empty()) return {};
  const auto along = [&](int axis) {
    const auto [low, high] =
        std::ranges::minmax_element(points, {}, [=](const Point& p) { return p.values[axis]; });
    return std::pair(low->values[axis], high->values[axis]);
  };
  const auto x = along(view.major_axis), y = along(view.minor_axis);
  return {x.first, x.second, y.first, y.second};
}

bool contains(const DotBox& box, Dot dot) {
  return dot.x >= box.x && dot.x <= box.x + box.width && dot.y >= box.y &&
         dot.y <= box.y + box.height;
}

Stroke stroke(Dot from, Dot to) {
  return {static_cast<short>(from.x), static_cast<short>(from.y), static_cast<short>(to.x),
          static_cast<short>(to.y)};
}

}  // namespace

Picture::Picture(const Contour& contour, const View& view)
    : contour_(contour),
      view_(view),
      window_(view.zoom ? *view.zoom : extent_of(contour.points(), view)),
      origin_{pixels(kAxisRoom + kMargin), view.height - pixels(kAxisRoom + kMargin)} {
  const auto scale_for = [&](int room, double range) {
    return range > 0 ? std::max(room - pixels(2 * kMargin + kAxisRoom), 1.0) / range : 1;
  };
  const double x_range = window_.highest_x - window_.lowest_x;
  const double y_range = window_.highest_y - window_.lowest_y;
  const double across = scale_for(view.width, x_range), up = scale_for(view.height, y_range);
  correction_ = (up <= across || x_range == 0) && y_range != 0 ? up : across;
}

double Picture::pixels(int layout_pixels) const { return std::round(layout_pixels * view_.scale); }

Dot Picture::place_of(const Point& point) const {
  return {
      std::trunc(origin_.x + (point.values[view_.major_axis] - window_.lowest_x) * correction_),
      std::trunc(origin_.y - (point.values[view_.minor_axis] - window_.lowest_y) * correction_)};
}

DataWindow Picture::window_of(const DotBox& band) const {
  const double left = window_.lowest_x + (band.x - origin_.x) / correction_;
  const double top = window_.lowest_y + (origin_.y - band.y) / correction_;
  return {left, left + band.width / correction_, top - band.height / correction_, top};
}

std::optional<int> Picture::last_point_in(const DotBox& box) const {
  for (int i = contour_.total_points() - 1; i >= 0; --i)
    if (contains(box, place_of(contour_.points()[i]))) return i;
  return {};
}

std::optional<int> Picture::find_selection(const DotBox& band, Dot press) const {
  const double reach = pixels(kReach);
  const std::optional<int> inside = last_point_in(band);
  return inside ? inside : last_point_in({press.x - reach, press.y - reach, 2 * reach, 2 * reach});
}

std::vector<Stroke> Picture::draw_axes() const {
  const double margin = pixels(kMargin), room = pixels(kAxisRoom), arrow = pixels(kArrow);
  const Dot right = {view_.width - margin, view_.height - room}, top = {room, margin};
  return {stroke({margin, right.y}, right),
          stroke(right, {right.x - arrow, right.y - arrow}),
          stroke(right, {right.x - arrow, right.y + arrow}),
          stroke({top.x, view_.height - margin}, top),
          stroke(top, {top.x - arrow, top.y + arrow}),
          stroke(top, {top.x + arrow, top.y + arrow})};
}

std::array<std::vector<Stroke>, kInks> Picture::strokes(Rows rows) const {
  std::array<std::vector<Stroke>, kInks> strokes;
  const std::vector<Point>& points = contour_.points();
  if (points.empty()) return strokes;
  strokes[kAxesInk] = draw_axes();

  const DotBox area = {0, 0, view_.width - 1.0, view_.height - 1.0};
  const auto line = [&](Ink ink, Dot from, Dot to) {
    if (from == to || !std::isfinite(from.x + from.y + to.x + to.y)) return;
    if (plot::clip_line(area, from, to)) strokes[ink].push_back(stroke(from, to));
  };
  std::vector<bool> marked(static_cast<std::size_t>(view_.width) * view_.height);
  const auto marker = [&, half = pixels(kHalfMarker)](Ink ink, Dot at) {
    if (!contains(area, at)) return;
    auto here = marked[static_cast<std::size_t>(at.y * view_.width + at.x)];
    if (here && ink == kContourInk) return;
    here = true;
    strokes[ink].push_back(stroke({at.x - half, at.y - half}, {at.x + half, at.y + half}));
    strokes[ink].push_back(stroke({at.x - half, at.y + half}, {at.x + half, at.y - half}));
  };
  const auto ink_of = [&](int i) {
    return i > rows.first_point && i < rows.first_point + rows.points_showing ? kRowsInk
                                                                              : kContourInk;
  };

  Dot before = place_of(points.front());
  for (int i = 0; i < std::ssize(points); ++i) {
    const Dot at = place_of(points[i]);
    if (!points[i].interrupted) line(ink_of(i), before, at);
    marker(i == rows.first_point ? kFirstRowInk : ink_of(i), at);
    before = at;
  }
  if (contour_.header().closed)
    line(ink_of(contour_.total_points()), before, place_of(points.front()));
  return strokes;
}

}  // namespace qt7::cedit
