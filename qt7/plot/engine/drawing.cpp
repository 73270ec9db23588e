// The engine: a command on its way to file and window, and what is made of several commands.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/plot/engine/engine.h"
#include "qt7/plot/language/strokes.h"

namespace qt7::plot {
namespace {

constexpr int kCursorColour = 6;
constexpr int kColoursWithoutFile = 8;
constexpr double kSmallHalfSize[] = {1.0, 0.0325, 3.0};  // by Unit

template <class... Kinds>
bool is_one_of(const Command& command) {
  return (std::holds_alternative<Kinds>(command) || ...);
}

bool uses_pen(const Command& command) {
  return is_one_of<Line, Arc, WholeArc, Ellipse, EntityArc, Box, ViewBox, Text, Marker>(command);
}

// The list of colour names has one in front for "no colour".
int known_colour(int number) {
  const int last = plot_color_count() > 1 ? plot_color_count() - 1 : kColoursWithoutFile;
  return std::clamp(number, 0, last);
}

void or_usual(int& fill, int usual) {
  if (fill == kUsualFill) fill = usual;
}

template <class Fills>
Fills completed(Fills fills, const Fills& usual) {
  or_usual(fills.box, usual.box);
  or_usual(fills.circle, usual.circle);
  or_usual(fills.arc, usual.arc);
  return fills;
}

}  // namespace

// Puts in what a command leaves to the plot's settings. False: it would change nothing.
bool Engine::complete(Command& command) {
  const Pen& pen = painter_.pen;
  ScreenFills& fills = settings_.screen_fills;
  if (auto* colour = std::get_if<Colour>(&command))
    return (colour->number = known_colour(colour->number)) != pen.colour;
  if (auto* style = std::get_if<LineStyle>(&command))
    return style->dashes != pen.dashes && style->dashes >= kSolid && style->dashes <= kLongDashes;
  if (auto* width = std::get_if<LineWidth>(&command)) return width->dots != pen.width;
  if (auto* font = std::get_if<Font>(&command)) return font->name != pen.font;
  if (auto* paper = std::get_if<PrinterFills>(&command)) {
    if (paper->box == kUsualFill && paper->circle == kUsualFill && paper->arc == kUsualFill)
      return false;
    settings_.printer_fills = *paper = completed(*paper, settings_.printer_fills);
  }
  if (auto* screen = std::get_if<ScreenFills>(&command)) fills = completed(*screen, fills);
  if (auto* box = std::get_if<Box>(&command)) or_usual(box->fill, fills.box);
  if (auto* arc = std::get_if<Arc>(&command))
    or_usual(arc->fill, arc->start == 0 && arc->extent == 360 ? fills.circle : fills.arc);
  if (auto* text = std::get_if<Text>(&command)) {
    text->text = writable_text(text->text);  // so that screen and paper agree
    if (pen.font.empty()) LoadSetFont(kUsualFont);
  }
  return !is_one_of<EmptyLine, Version, Window, FillType>(command);
}

int Engine::draw(Command command) {
  if (!is_writable(command)) return kErrArgumentsNeeded;
  if (!complete(command)) return kOk;
  if (writes()) {
    if (file_unit_ != painter_.transform.unit) write_unit();  // a replay has changed it
    if (uses_pen(command)) file_.catch_up(painter_.pen);
    file_.write(command);
    // A marker is drawn solid, and files have always said so.
    if (is_one_of<Marker>(command) && painter_.pen.dashes != kSolid) {
      file_.write(LineStyle{kSolid});
      file_.write(LineStyle{painter_.pen.dashes});
    }
  }
  if (const auto* warp = std::get_if<Warp>(&command); warp && window_)
    return window()->warp_pointer(painter_.transform.dot({warp->x, warp->y}), warp->seconds);
  if (open_ || !is_one_of<Scale, ScaleToRange>(command)) paint(command);
  return kOk;
}

void Engine::paint(const Command& command) {
  if (!window_) return painter_.paint(command);
  const bool ignores_clip = is_one_of<Bitmap>(command) && painter_.clip_dots;
  if (ignores_clip) painter_.canvas->clip(whole_picture());
  painter_.paint(command);
  if (ignores_clip) painter_.canvas->clip(*painter_.clip_dots);
  window_->picture_changed();
}

void Engine::SetColorNoWrite(int colour) { painter_.paint(Colour{known_colour(colour)}); }

void Engine::Circle(double x, double y, double radius, int dashes) {
  SetLineStyle(dashes);
  put(WholeArc{x, y, radius, 0, 360, 0});
}

void Engine::FSymbol(int type, double x, double y) {
  const double size = 2 * kSmallHalfSize[painter_.transform.unit];
  const Point half_size = marker_half_size({type, x, y, 0, size, size}, painter_.transform);
  const int dashes = painter_.pen.dashes;
  SetLineStyle(kSolid);
  for (const Stroke& stroke : marker_strokes(type, {x, y}, half_size)) {
    MoveTo(stroke[0].x, stroke[0].y);
    for (std::size_t n = 1; n < stroke.size(); ++n) LineTo(stroke[n].x, stroke[n].y);
  }
  MoveTo(x, y);
  SetLineStyle(dashes);
}

int Engine::ViewPort(const Clip& area, const ScaleToRange& range, int fill_colour,
                     int outline_colour) {
  const Scale scale = {area.width / (range.x1 - range.x0), area.height / (range.y1 - range.y0)};
  if (!is_writable(area) || !is_writable(scale) || !is_writable(DataOffset{range.x0, range.y0}))
    return kErrArgumentsNeeded;
  settings_.data_maximum = {range.x1, range.y1};
  ScalePlot(1, 1);
  SetOffsets(0, 0);
  SetDataOffsets(0, 0);
  put(area);
  SetOffsets(area.x, area.y);
  const int colour_before = painter_.pen.colour;
  for (const auto& [colour, fill] : {std::pair{fill_colour, 1}, std::pair{outline_colour, 0}}) {
    if (colour < 1) continue;
    SetColor(colour);
    put(ViewBox{0, 0, area.width, area.height, fill});
  }
  SetColor(colour_before);
  SetDataOffsets(range.x0, range.y0);
  return draw(scale);
}

void Engine::ClearDrawArea() {
  if (!window_) return;
  painter_.canvas->rectangle(painter_.pen, whole_picture(), true);
  window_->picture_changed();
  cursor_.reset();
}

void Engine::DrawCursor(const Marker& marker) {
  if (!window_) return;
  window_->set_exclusive(true);
  if (cursor_) cursor_->painter.paint(cursor_->marker);
  cursor_.reset();
  if (marker.type > 0) {
    cursor_ = {marker, painter_};
    Pen& pen = cursor_->painter.pen;
    if (marker.type != kDisc) pen.colour = kCursorColour;
    if (marker.type == kDiagonalCross) pen.width = std::max(pen.width, 2);
    cursor_->painter.paint(marker);
  }
  window_->set_exclusive(false);
  window_->picture_changed();
}

void Engine::show(std::span<const Command> shape, int colour, int dashes) {
  if (!window_) return;
  Painter painter = painter_;
  painter.paint(Colour{known_colour(colour)});
  painter.paint(LineStyle{dashes});
  for (const Command& command : shape) painter.paint(command);
  window_->picture_changed();
}

void Engine::CadPlotDrawState(bool shown) {
  if (window_) window_->hold_picture(!shown);
}

void Engine::MovePlotWindow(double x, double y) {
  if (!window_) return;
  if (x == -1 && y == -1) return window_->park();
  const Point dots = painter_.transform.dots_per_unit[painter_.transform.unit];
  window_->move_to({x * dots.x, y * dots.y});
}

int Engine::WriteBitmap(std::string_view path, double x, double y, double width, double height) {
  if (!window_) return kErrNotOpen;
  const Transform& transform = painter_.transform;
  Point size = transform.size(width, height);
  if (width == kUsualSize) size.x = painter_.range_size.x;
  if (height == kUsualSize) size.y = painter_.range_size.y;
  const Dot corner = transform.dot({x, y});
  const double top = std::max(transform.turns_y() ? corner.y - size.y : corner.y, 0.0);
  return window_->save_bitmap(path, {corner.x, top, size.x, size.y});
}

}  // namespace qt7::plot
