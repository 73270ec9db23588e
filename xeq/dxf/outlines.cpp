#include "xeq/dxf/outlines.h"

#include <algorithm>
#include <deque>
#include <span>
#include <utility>

#include "xeq/dxf/ring.h"
#include "xeq/translate/nearest.h"

namespace qt7::dxf {
namespace {

constexpr double kCornerRad = 30 * CCDEGTORAD;     // less is a finely divided curve
constexpr double kMostTurnRad = 130 * CCDEGTORAD;  // of an arc from point to point

Vec3 start_of(const Curve& curve) { return curve.front().at(0); }
Vec3 end_of(const Curve& curve) { return curve.back().at(1); }

Curve reversed(const Curve& curve) {
  Curve back;
  for (auto piece = curve.rbegin(); piece != curve.rend(); ++piece)
    back.push_back(piece->part(1, 0));
  return back;
}

// ---- What is drawn twice

struct DrawnPiece {
  Piece piece;
  std::size_t curve;
  Vec3 low, high;
  std::vector<const Piece*> earlier = {};  // of other curves, that may lie under it
};

std::vector<DrawnPiece> pieces_of(const std::vector<Curve>& curves) {
  std::vector<DrawnPiece> pieces;
  for (std::size_t curve = 0; curve < curves.size(); ++curve) {
    for (const Piece& piece : curves[curve]) {
      DrawnPiece& drawn = pieces.emplace_back(piece, curve, piece.at(0), piece.at(0));
      for (const Vec3& point : piece.extremes()) {
        for (int axis = 0; axis < 3; ++axis) {
          drawn.low[axis] = std::min(drawn.low[axis], point[axis]);
          drawn.high[axis] = std::max(drawn.high[axis], point[axis]);
        }
      }
    }
  }
  return pieces;
}

// Goes through the drawing from left to right, so that only what stands above each other is
// compared.
void find_earlier(std::vector<DrawnPiece>& pieces, double tolerance) {
  std::vector<DrawnPiece*> from_left, here;
  for (DrawnPiece& piece : pieces) from_left.push_back(&piece);
  std::ranges::stable_sort(from_left, {}, [](const DrawnPiece* piece) { return piece->low[0]; });
  for (DrawnPiece* piece : from_left) {
    std::erase_if(here, [&](auto* other) { return other->high[0] < piece->low[0] - tolerance; });
    for (DrawnPiece* other : here) {
      if (other->curve == piece->curve) continue;
      const auto is_apart = [&](int axis) {
        return other->high[axis] < piece->low[axis] - tolerance ||
               piece->high[axis] < other->low[axis] - tolerance;
      };
      if (is_apart(1) || is_apart(2)) continue;
      const auto [first, second] =
          std::minmax(piece, other, [](auto* a, auto* b) { return a->curve < b->curve; });
      second->earlier.push_back(&first->piece);
    }
    here.push_back(piece);
  }
}

struct Span {
  double from, to;
};

// Where a piece lies on none of the earlier ones. Between two ends of these all of it does, or
// nothing.
std::vector<Span> free_spans(const DrawnPiece& drawn, double tolerance) {
  const Piece& piece = drawn.piece;
  const double long_enough = tolerance / std::max(piece.length(), tolerance);
  // What only meets a very short piece isn't yet on it.
  const double near = std::min(tolerance, piece.length() / 4);
  const auto is_on = [near](const Piece& other, const Vec3& point) {
    return length(other.at(other.nearest(point)) - point) <= near;
  };
  std::vector<double> limits = {0};
  for (const Piece* other : drawn.earlier) {
    for (const Vec3& end : {other->at(0), other->at(1)})
      if (is_on(piece, end)) limits.push_back(piece.nearest(end));
  }
  std::ranges::sort(limits);

  std::vector<Span> spans;
  double from = 0;
  for (std::size_t i = 1; i <= limits.size(); ++i) {
    const double to = i < limits.size() ? limits[i] : 1;
    if (i < limits.size() && (to - from < long_enough || 1 - to < long_enough)) continue;
    // Curves that only cross have fewer points in common than are compared here.
    const bool is_covered = std::ranges::any_of(drawn.earlier, [&](const Piece* other) {
      return std::ranges::all_of(
          std::initializer_list<double>{0, 0.25, 0.5, 0.75, 1},
          [&](double t) { return is_on(*other, piece.at(from + t * (to - from))); });
    });
    if (!is_covered && !spans.empty() && spans.back().to == from)
      spans.back().to = to;
    else if (!is_covered)
      spans.push_back({from, to});
    from = to;
  }
  return spans;
}

std::vector<Curve> drawn_once(const std::vector<Curve>& curves, double tolerance) {
  std::vector<DrawnPiece> pieces = pieces_of(curves);
  find_earlier(pieces, tolerance);
  std::vector<Curve> once;
  std::size_t open_curve = curves.size();  // that the last one of `once` can go on with
  for (const DrawnPiece& drawn : pieces) {
    const std::vector<Span> spans = free_spans(drawn, tolerance);
    for (const auto& [from, to] : spans) {
      if (from > 0 || open_curve != drawn.curve) once.emplace_back();
      const bool is_whole = from == 0 && to == 1;
      once.back().push_back(is_whole ? drawn.piece : drawn.piece.part(from, to));
    }
    open_curve = !spans.empty() && spans.back().to == 1 ? drawn.curve : curves.size();
  }
  return once;
}

// ---- Curves that follow each other

std::vector<std::deque<Curve>> joined(std::vector<Curve> curves, double tolerance) {
  std::vector<Vec3> ends;  // two of each curve
  for (const Curve& curve : curves) {
    ends.push_back(start_of(curve));
    ends.push_back(end_of(curve));
  }
  NearestPoints left(ends);
  const auto take = [&](std::size_t curve) {
    left.remove(static_cast<int>(2 * curve));
    left.remove(static_cast<int>(2 * curve + 1));
    return std::exchange(curves[curve], {});
  };

  std::vector<std::deque<Curve>> rows;
  for (std::size_t first = 0; first < curves.size(); ++first) {
    if (curves[first].empty()) continue;
    std::deque<Curve>& row = rows.emplace_back();
    row.push_back(take(first));
    while (const auto next = left.nearest(end_of(row.back()), tolerance)) {
      const Curve curve = take(next->index / 2);
      row.push_back(next->index % 2 == 0 ? curve : reversed(curve));
    }
    while (const auto next = left.nearest(start_of(row.front()), tolerance)) {
      const Curve curve = take(next->index / 2);
      row.push_front(next->index % 2 == 1 ? curve : reversed(curve));
    }
  }
  return rows;
}

bool goes_on_smoothly(const Curve& curve, const Curve& next) {
  const Vec3 end = curve.back().direction(1), start = next.front().direction(0);
  return dot(end, start) >= std::cos(kCornerRad) * length(end) * length(start);
}

// ---- Points

double usual_count(double length, double spacing) { return std::trunc(length / spacing - 0.5); }

// A curve of one and a half spacings or more has its own points. Shorter ones count as one up to
// the next corner, so that each wall has a point, and a finely divided curve no more than others.
Outline spread(const std::deque<Curve>& row, double spacing) {
  Outline outline;
  for (const Curve& curve : row) {
    double count = usual_count(length_of(curve), spacing);
    if (count >= 1 && curve.size() == 1)  // not straight across a round end
      count = std::max(count, std::ceil(curve.front().sweep_rad / kMostTurnRad));
    if (count < 1 && !outline.empty() && outline.back().count < 1 &&
        goes_on_smoothly(outline.back().curve, curve))
      outline.back().curve.insert(outline.back().curve.end(), curve.begin(), curve.end());
    else
      outline.push_back({curve, count});
  }
  for (Stretch& stretch : outline)
    if (stretch.count < 1) stretch.count = std::ceil(length_of(stretch.curve) / spacing);
  return outline;
}

std::vector<Touch> touches_on(const Outline& outline) {
  std::vector<Vec3> places;
  for (const Stretch& stretch : outline)
    sample(stretch.curve, static_cast<int>(stretch.count), places);
  std::vector<Touch> touches;
  for (const Vec3& place : places) touches.push_back({place, {}});
  return touches;
}

std::vector<Vec3> places_of(const std::vector<Touch>& touches) {
  std::vector<Vec3> places;
  for (const Touch& touch : touches) places.push_back(touch.place);
  return places;
}

Outline reversed(const Outline& outline) {
  Outline back;
  for (auto stretch = outline.rbegin(); stretch != outline.rend(); ++stretch)
    back.push_back({reversed(stretch->curve), stretch->count});
  return back;
}

// Where outlines cross or touch, several may have a point.
void drop_doubles(std::vector<Touch>& touches, double tolerance) {
  NearestPoints left(places_of(touches));
  std::vector<bool> is_double(touches.size());
  std::vector<Touch> once;
  for (std::size_t i = 0; i < touches.size(); ++i) {
    if (is_double[i]) continue;
    once.push_back(touches[i]);
    left.remove(static_cast<int>(i));
    while (const auto found = left.nearest(touches[i].place, tolerance)) {
      left.remove(found->index);
      is_double[found->index] = true;
    }
  }
  touches = std::move(once);
}

std::size_t nearest_of(std::span<const Touch> touches, const Vec3& place) {
  const auto distance = [&](const Touch& touch) { return length(touch.place - place); };
  return std::ranges::min_element(touches, {}, distance) - touches.begin();
}

// Around a closed outline from one of its points, and first to the nearer neighbour.
void go_round(std::span<const Touch> ring, std::size_t from, std::vector<Touch>& touches) {
  touches.insert(touches.end(), ring.begin() + from, ring.end());
  touches.insert(touches.end(), ring.begin(), ring.begin() + from);
  const auto first = touches.end() - ring.size();
  const auto way_to = [&](const Touch& touch) { return length(touch.place - first->place); };
  if (ring.size() > 1 && way_to(touches.back()) < way_to(first[1]))
    std::reverse(first + 1, touches.end());
}

}  // namespace

std::vector<Outline> outlines_of(const std::vector<Curve>& curves, double spacing,
                                 double tolerance) {
  std::vector<Outline> outlines;
  for (const std::deque<Curve>& row : joined(drawn_once(curves, tolerance), tolerance)) {
    double length = 0;
    for (const Curve& curve : row) length += length_of(curve);
    if (usual_count(length, spacing) >= 1) outlines.push_back(spread(row, spacing));
  }
  return outlines;
}

std::vector<Touch> touches_along(const std::vector<Outline>& outlines, double tolerance,
                                 const std::optional<ProbeStand>& in_plane) {
  // A closed outline can begin at each of its points, an open one at its two ends.
  struct Way {
    const Outline& outline;
    bool is_closed;
    std::size_t first, last;  // of its starts
  };
  std::vector<Way> ways;
  std::vector<Touch> starts;
  for (const Outline& outline : outlines) {
    const Vec3 start = start_of(outline.front().curve), end = end_of(outline.back().curve);
    const bool is_closed = length(end - start) <= tolerance;
    std::vector<Touch> its_starts = {{start, {}}, {end, {}}};
    if (is_closed && in_plane) {
      const Ring ring(outline, *in_plane);
      its_starts = ring.touches();
    } else if (is_closed) {
      its_starts = touches_on(outline);
    }
    ways.push_back({outline, is_closed, starts.size(), starts.size() + its_starts.size()});
    starts.insert(starts.end(), its_starts.begin(), its_starts.end());
  }

  std::vector<Touch> touches;
  NearestPoints left(places_of(starts));
  Vec3 here = in_plane ? in_plane->place : starts.empty() ? Vec3() : starts.front().place;
  while (const auto next = left.nearest(here, HUGE_VAL)) {
    auto chosen = static_cast<std::size_t>(next->index);
    const auto& [outline, is_closed, first, last] =
        *std::ranges::upper_bound(ways, chosen, {}, &Way::last);
    // Towards the probe's place, from which it is reached when all before it has been deleted.
    if (in_plane)
      chosen = nearest_of(std::span(starts).subspan(first, last - first), in_plane->place) + first;
    for (std::size_t i = first; i < last; ++i) left.remove(static_cast<int>(i));
    if (is_closed) {
      go_round(std::span(starts).subspan(first, last - first), chosen - first, touches);
      here = touches.back().place;
    } else {
      const bool is_forward = chosen == first;
      const std::vector<Touch> row = touches_on(is_forward ? outline : reversed(outline));
      touches.insert(touches.end(), row.begin(), row.end());
      here = starts[is_forward ? first + 1 : first].place;
    }
  }
  drop_doubles(touches, tolerance);
  return touches;
}

}  // namespace qt7::dxf
