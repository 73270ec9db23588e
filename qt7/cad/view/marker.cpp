#include "qt7/cad/view/marker.h"

#include <chrono>
#include <thread>

#include "qt7/cad/view/drawing.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/plot/commands/current_plot.h"

namespace qt7::cad {
namespace {

constexpr double kLeastMove = 0.004;
constexpr int kMarkerColour = 4;
constexpr int kPauseStepMs = 20;

bool is_wanted() {
  return state().CadIsActive && state().CadAlign.state != 0 && state().CadFPDelay != 0;
}

int pause(int delay_ms) {
  for (int left_ms = delay_ms; left_ms > 0; left_ms -= kPauseStepMs) {
    if (const int stop = the_station().CheckForAction("FlyingProbe")) return stop;
    std::this_thread::sleep_for(std::chrono::milliseconds(std::min(left_ms, kPauseStepMs)));
  }
  return kOk;
}

}  // namespace

int FlyingProbe(const Vec3& position, bool from_machine, bool in_mm) {
  if (!is_wanted() || !has_window()) return kOk;
  std::optional<Vec3>& last = state().CadLastFPxyz;
  if (last && length(position - *last) < kLeastMove - D_EN12) return kOk;
  last = position;
  const Vec3 in_part = from_machine ? into(cv()->part_alignment, position, kAsPoint) : position;
  state().CadLastFP = (in_mm ? CadStored2Display1(1) : 1) * in_part;
  FlyingProbeToggle(true);
  return without_controller() ? pause(state().CadFPDelay) : kOk;
}

void FlyingProbeToggle(bool on) {
  if (!state().CadLastFP) return;
  plot::Engine& plot = plot::current_plot();
  const Vec3 place = MapToView(*state().CadLastFP, kAsPoint);
  const double radius = CadStored2Display1(cv()->tip.data.prbdia / 2);
  const int colour_before = plot.state().pen.colour;
  plot.SetColorNoWrite(kMarkerColour);
  plot.DrawCursor(
      {on && is_wanted() ? plot::kDisc : -plot::kDisc, place[0], place[1], 1, radius, 0});
  plot.SetColorNoWrite(colour_before);
}

}  // namespace qt7::cad
