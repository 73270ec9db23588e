#include "qt7/cad/view/outline.h"

namespace qt7::cad {
namespace {

constexpr double kSymbolStepDeg = 45;
constexpr double kDotHalfSize = 0.05;  // mm
constexpr CadLineTable kNoLineTable = {};

// A circle that is seen obliquely looks smooth with fewer chords.
double ComputeDegreeOfArc(const Vec3& view_normal) {
  constexpr std::pair<double, double> kStepsByTilt[] = {{10, 2}, {30, 4}, {50, 6}, {70, 8}};
  const double tilt_deg = std::acos(std::clamp(view_normal[2], -1.0, 1.0)) * RADI + D_EN09;
  for (const auto& [below, step] : kStepsByTilt)
    if (tilt_deg < below) return step;
  return 10;
}

// The ring points at which the side lines of a cone or cylinder stand.
std::array<int, 4> CadCylSetup(const Span& span, int chords) {
  if (span.is_full()) return {0, 15 * chords / 100, chords / 2, 65 * chords / 100};
  return {0, chords / 3, 2 * chords / 3, chords};
}

class Outline {
 public:
  Outline(const CadFeatureRec& record, Tables& tables, Tracer& tracer)
      : record_(record), tables_(tables), tracer_(tracer) {
    if (const CadLineTable* found = tables.line_table_of(record)) table_ = *found;
  }

  void line() {
    if (has_direction_only(record_) || record_.comm_opt_num == op::kCadLine2pts)
      stroke(block(record_, kFirst), second_point(record_, tables_));
  }

  void polyline() {
    std::vector<Vec3> vertices;
    static_cast<void>(read_vertices(record_, vertices));
    for (std::size_t i = 0; i < vertices.size(); ++i) go_to(vertices[i], i > 0);
  }

  void round_feature() {
    const Ring first(record_);
    const Span span = CadMapDegOfArc(record_);
    const std::optional<Span> seen = face_on_span(first, span);
    if (seen && tracer_.draws() && record_.id != kCadCone)
      return tracer_.arc(stored_to_view(first.centre), CadStored2Display1(std::abs(first.radius)),
                         *seen, record_.shape.fill == 1);
    const int chords =
        chord_count(span, ComputeDegreeOfArc(stored_to_view(first.normal, kAsDirection)));
    ring(first, span, chords);
    const std::optional<Ring> second = second_ring(record_);
    if (!second) return;
    ring(*second, span, chords);
    for (const int index : CadCylSetup(span, chords)) {
      const double angle = span.start_deg + index * span.sweep_deg / chords;
      stroke(first.at(angle), second->at(angle));
    }
  }

  void plane() {
    const Ring symbol(record_);
    symbol_ring(symbol);
    if (!tracer_.draws()) return;
    for (int corner = 0; corner <= 4; ++corner) go_to(symbol.at(90 * corner), corner > 0);
    direction_stroke(symbol);
  }

  void point() {
    Ring symbol(record_);
    const std::optional<Fit>& fit = state().fit;
    if (tracer_.draws() && fit && !table_.scales) symbol.radius /= fit->CadMinScale * fit->CadZoom;
    if (table_.symbol == CadLineTable::kRing) symbol_ring(symbol);
    if (!tracer_.draws()) return go_to(symbol.centre, false);
    const double half = table_.symbol == CadLineTable::kDot ? kDotHalfSize : symbol.radius / 2;
    for (const double angle : {0.0, 90.0}) {
      const Vec3 arm =
          half * symbol.towards(table_.symbol == CadLineTable::kCross ? angle + 45 : angle);
      stroke(symbol.centre + arm, symbol.centre - arm);
    }
    if (record_.comm_opt_num == op::kCadPointv && table_.shows_direction == 1)
      direction_stroke(Ring(record_));
  }

 private:
  void go_to(const Vec3& stored, bool pen_down) {
    if (pen_down)
      tracer_.line(stored_to_view(stored));
    else
      tracer_.move(stored_to_view(stored));
  }

  void stroke(const Vec3& from, const Vec3& to) {
    go_to(from, false);
    go_to(to, true);
  }

  // In degrees, which divide evenly where radians would lose a chord.
  int chord_count(const Span& span, double step_deg) const {
    const double step = tracer_.draws() ? step_deg : 2 * step_deg;
    return std::max(1, static_cast<int>(span.sweep_deg / step + D_EN09));
  }

  // A broken line leaves out every other chord.
  void ring(const Ring& circle, const Span& span, int chords) {
    for (int i = 0; i <= chords; ++i)
      go_to(circle.at(span.start_deg + i * span.sweep_deg / chords),
            table_.type == 0 ? i > 0 : i % 2 == 1);
  }

  void symbol_ring(const Ring& symbol) {
    const Span span = CadMapDegOfArc(record_);
    ring(symbol, span, chord_count(span, kSymbolStepDeg));
  }

  void direction_stroke(const Ring& symbol) {
    stroke(symbol.centre, symbol.centre + 2 * symbol.radius * axis_of(record_));
  }

  const CadFeatureRec& record_;
  Tables& tables_;
  Tracer& tracer_;
  CadLineTable table_ = kNoLineTable;
};

}  // namespace

std::optional<Span> face_on_span(const Ring& ring, const Span& span) {
  if (!is_face_on(stored_to_view(ring.normal, kAsDirection))) return std::nullopt;
  return seen_from_above(ring, span, stored_to_view);
}

void trace(const CadFeatureRec& record, Tables& tables, Tracer& tracer) {
  if (is_text(record.id))
    return tracer.text(stored_to_view(record.text.position), record.text.text);
  Outline outline(record, tables, tracer);
  switch (record.id) {
    case kCadLine:
      return outline.line();
    case kCadPolyline:
      return outline.polyline();
    case kCadPoint:
      return outline.point();
    case kCadPlane:
      return outline.plane();
    case kCadArc:
    case kCadCone:
    case kCadCylinder:
      return outline.round_feature();
    default:
      return;
  }
}

}  // namespace qt7::cad
