// The operator points into the plot's window: at a position, or at features of what is shown.
//
// All picks give kErrNotOpen without a window, and otherwise 0 (also for the jog box's keys), the
// answer of a button in the window's bar, or the error that stopped the program.
#pragma once
#include "qt7/plot/engine/engine.h"
#include "qt7/plot/language/entity_axes.h"

namespace qt7::plot {

inline constexpr int kPickDone = 2;  // the answer of a bar's OK that ends a series of picks

using ViewMapping = std::function<Triple(const Triple& in_view)>;  // to the model's coordinates
// The name of the feature at a position; empty when there is none.
using FeatureFinder = std::function<std::string(const Triple& position, bool clicked)>;

// Where the pointer's position is shown while it moves.
struct ReadOut {
  enum Place { kNowhere, kInPlot, kInCounter } place = kNowhere;
  Point corner = {};  // in the plot
  int decimals = 0;   // 0 to 3
};

[[nodiscard]] int GetButtonEvent(Engine& plot, const ReadOut& read_out,
                                 const ViewMapping& map_from_view, Triple& position);

// Any number of clicks, each told to the finder, until one lies on the read-out.
[[nodiscard]] int GetButtonList(Engine& plot, Point corner, int decimals, std::string_view caption,
                                const ViewMapping& map_from_view, const FeatureFinder& find);

// One click. The counter shows the name that the finder gives, without its first character; or the
// name flies beside the pointer, and the counter shows the position.
[[nodiscard]] int BWGetButtonFeature(Engine& plot, bool name_flies,
                                     const ViewMapping& map_from_view, const FeatureFinder& find);

}  // namespace qt7::plot
