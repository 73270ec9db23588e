#include "qt7/plot/engine/picking.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/number_text.h"

namespace qt7::plot {
namespace {

constexpr int kMostDecimals = 3;
constexpr char kLabelFont[] = "F9X15", kFlyingFont[] = "F18BS";

// "1.50, 2.25, 0.00 "; without decimals the whole parts.
std::string position_text(std::span<const double> values, int decimals) {
  decimals = std::clamp(decimals, 0, kMostDecimals);
  std::string text;
  for (const double value : values)
    text +=
        (text.empty() ? "" : ", ") + fixed_text(decimals ? value : std::trunc(value), 0, decimals);
  return text + " ";
}

// In pixels too the y of a click counts upwards. That is odd, but programs allow for it.
Triple position_at(const Engine& plot, Dot dot) {
  const Transform& transform = plot.state().transform;
  if (!transform.turns_y()) dot.y = transform.bottom_row - dot.y;
  const Point point = transform.point(dot);
  return {point.x, point.y, 0};
}

DotBox show_label(const Engine& plot, PlotWindow& window, Point corner,
                  std::span<const std::string> lines) {
  const Painter& state = plot.state();
  return window.show_label(state.transform.dot(corner), state.transform.turns_y(),
                           state.pen.font.empty() ? kLabelFont : state.pen.font, lines);
}

std::optional<int> ends_if(bool over) { return over ? std::optional(kOk) : std::nullopt; }

}  // namespace

int GetButtonEvent(Engine& plot, const ReadOut& read_out, const ViewMapping& map_from_view,
                   Triple& position) {
  const std::shared_ptr<PlotWindow> window = plot.window();
  if (!window) return kErrNotOpen;
  const Point scale = plot.state().transform.scale;
  if (scale.x == 0 || scale.y == 0) return kErrDivision;
  bool has_pointed = false;
  const auto follow = [&](Dot dot, bool clicked) {
    has_pointed = true;
    position = map_from_view(position_at(plot, dot));
    const std::string text[] = {position_text(position, read_out.decimals)};
    if (read_out.place == ReadOut::kInCounter) window->show_counter(text[0]);
    if (read_out.place == ReadOut::kInPlot) show_label(plot, *window, read_out.corner, text);
    return ends_if(clicked);
  };
  position = {};
  int result;
  do result = window->follow_pointer(plot.settings().pointer, follow);
  while (result == kOk && !has_pointed);  // the jog box's DONE, with the pointer elsewhere
  return result;
}

int GetButtonList(Engine& plot, Point corner, int decimals, std::string_view caption,
                  const ViewMapping& map_from_view, const FeatureFinder& find) {
  const std::shared_ptr<PlotWindow> window = plot.window();
  if (!window) return kErrNotOpen;
  std::string lines[] = {std::string(caption), "Current: ", ""};
  DotBox box = show_label(plot, *window, corner, lines);
  return window->follow_pointer(plot.settings().pointer, [&](Dot dot, bool clicked) {
    const bool on_read_out = dot.x >= box.x && dot.x <= box.x + box.width && dot.y >= box.y &&
                             dot.y <= box.y + box.height;
    if (clicked && on_read_out) return ends_if(true);
    const Triple position = map_from_view(position_at(plot, dot));
    lines[1] = "Current: " + find(position, clicked);
    lines[2] = position_text(std::span(position).first(2), decimals);
    box = show_label(plot, *window, corner, lines);
    return ends_if(false);
  });
}

int BWGetButtonFeature(Engine& plot, bool name_flies, const ViewMapping& map_from_view,
                       const FeatureFinder& find) {
  const std::shared_ptr<PlotWindow> window = plot.window();
  if (!window) return kErrNotOpen;
  std::string last_name;
  return window->follow_pointer(plot.settings().pointer, [&](Dot dot, bool clicked) {
    const Triple position = map_from_view(position_at(plot, dot));
    const std::string name = find(position, clicked).erase(0, 1);
    if (name_flies) {
      const std::string text[] = {" " + name};
      window->show_label(dot, true, kFlyingFont, std::span(text).first(name.empty() ? 0 : 1));
      window->show_counter(position_text(position, kMostDecimals));
    } else if (name != last_name) {
      window->show_counter(name + " ");
    }
    last_name = name;
    return ends_if(clicked);
  });
}

}  // namespace qt7::plot
