#include "qt7/plot/language/painter.h"

#include <algorithm>
#include <utility>

#include "qt7/plot/language/strokes.h"

namespace qt7::plot {
namespace {

// One function for each command that does something.

void carry_out(Painter& p, const Window& window) { p.transform.unit = window.unit; }
void carry_out(Painter& p, const Colour& colour) { p.pen.colour = std::max(colour.number, 0); }
void carry_out(Painter& p, const LineWidth& width) { p.pen.width = width.dots; }
void carry_out(Painter& p, const Font& font) { p.pen.font = font.name; }
void carry_out(Painter& p, const LineStyle& style) {
  if (style.dashes >= kSolid && style.dashes <= kLongDashes) p.pen.dashes = style.dashes;
}

void carry_out(Painter& p, const Scale& scale) { p.transform.scale = {scale.x, scale.y}; }
void carry_out(Painter& p, const Offset& offset) { p.transform.offset = {offset.x, offset.y}; }
void carry_out(Painter& p, const DataOffset& offset) {
  p.transform.data_offset = {offset.x, offset.y};
}

// The offsets are not scaled. That is odd, but stored plots count on it.
void carry_out(Painter& p, const ScaleToRange& range) {
  p.transform.scale = {p.range_size.x / (range.x1 - range.x0),
                       p.range_size.y / (range.y1 - range.y0)};
  p.transform.offset = {-range.x0, -range.y0};
}

void carry_out(Painter& p, const Clip& clip) {
  p.clip = clip;
  const DotBox box = p.transform.box(clip.x, clip.y, clip.width, clip.height);
  p.clip_dots = {box.x, box.y, box.width + 1, box.height + 1};
  if (p.canvas) p.canvas->clip(*p.clip_dots);
}

void carry_out(Painter& p, const Move& move) { p.position = {move.x, move.y}; }

void carry_out(Painter& p, const Line& line) {
  const Point from = std::exchange(p.position, {line.x, line.y});
  if (p.canvas) p.canvas->line(p.pen, p.transform.dot(from), p.transform.dot(p.position));
}

void carry_out(Painter& p, const Ellipse& ellipse) {
  if (!p.canvas) return;
  auto [x, y, width, height, start, extent, fill] = ellipse;
  // A negative scale mirrors the arc.
  if (p.transform.scale.x < 0) start = 180 - start, extent = -extent;
  if (p.transform.scale.y < 0) start = -start, extent = -extent;
  p.canvas->arc(p.pen, p.transform.box(x - width / 2, y - height / 2, width, height), start, extent,
                fill != 0);
}

void carry_out(Painter& p, const Arc& arc) {
  carry_out(p,
            Ellipse{arc.x, arc.y, 2 * arc.radius, 2 * arc.radius, arc.start, arc.extent, arc.fill});
}

void carry_out(Painter& p, const WholeArc& arc) {
  carry_out(p, Arc{arc.x, arc.y, arc.radius, 1.0 * arc.start, 1.0 * arc.extent, arc.fill});
}

void carry_out(Painter& p, const Box& box) {
  if (p.canvas)
    p.canvas->rectangle(p.pen, p.transform.box(box.x, box.y, box.width, box.height), box.fill != 0);
}

void carry_out(Painter& p, const ViewBox& box) {
  carry_out(p, Box{box.x, box.y, box.width, box.height, box.fill});
}

void carry_out(Painter& p, const Text& text) {
  if (p.pen.font.empty()) p.pen.font = kUsualFont;
  if (p.canvas) p.canvas->text(p.pen, p.transform.dot({text.x, text.y}), text.text);
}

void carry_out(Painter& p, const Bitmap& bitmap) {
  if (p.canvas)
    p.canvas->bitmap(bitmap, p.transform.dot({bitmap.x, bitmap.y}), p.transform.turns_y());
}

void draw(Painter& p, const Stroke& stroke) {
  p.position = stroke.front();
  for (std::size_t n = 1; n < stroke.size(); ++n) carry_out(p, Line{stroke[n].x, stroke[n].y});
}

void carry_out(Painter& p, const EntityArc& arc) { draw(p, entity_arc_stroke(arc)); }

void carry_out(Painter& p, const Marker& marker) {
  const Point centre = {marker.x, marker.y}, half_size = marker_half_size(marker, p.transform);
  const int dashes = std::exchange(p.pen.dashes, kSolid);
  for (const Stroke& stroke : marker_strokes(marker.type, centre, half_size)) draw(p, stroke);
  if (marker.type == kDisc)
    carry_out(p, Arc{marker.x, marker.y, marker.width == kUsualSize ? half_size.x : marker.width, 0,
                     360, 1});
  p.pen.dashes = dashes;
  p.position = centre;
}

void carry_out(Painter&, const auto&) {}

}  // namespace

void Painter::paint(const Command& command) {
  std::visit([this](const auto& record) { carry_out(*this, record); }, command);
}

}  // namespace qt7::plot
