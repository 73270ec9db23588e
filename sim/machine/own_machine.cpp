// A simulated machine with the own-protocol controller.
#include <array>
#include <cstdint>

#include "qt7/foundation/safe_file.h"
#include "sim/machine/controllers/own.h"
#include "sim/machine/controllers/program_state.h"
#include "sim/machine/controllers/simulation.h"

namespace qt7::sim {
namespace {

// The file that comes with a real machine.
bool write_parameters(const Machine& machine) {
  constexpr int32_t kMm = OwnController::kCountsPerMm;
  std::array<int32_t, 600> parameters = {};
  parameters[20] = 1000 * kMm;  // acceleration
  parameters[21] = 1000 * kMm, parameters[22] = 1200 * kMm, parameters[23] = 800 * kMm;  // limits
  parameters[25] = parameters[26] = parameters[27] = -1000 * kMm;
  parameters[38] = kMm;
  parameters[44] = 200 * kMm;  // speed
  parameters[58] = 360 * OwnController::kCountsPerDegree;
  for (int i : {0, 1}) parameters[71 + i] = static_cast<int32_t>(machine.scene().dead_zone_deg[i]);
  parameters[90] = 1;  // moves under computer control
  return replace_file("/u/qt7/sys_data/files/syspar.bin",
                      {reinterpret_cast<const char*>(parameters.data()), sizeof parameters}) == 0;
}

std::unique_ptr<Controller> make(Machine& machine) {
  return std::make_unique<OwnController>(machine, program_ball);
}

}  // namespace
}  // namespace qt7::sim

int main(int argc, char** argv) {
  using namespace qt7::sim;
  constexpr int32_t kRackWithSlide = 2;
  return simulate({"own_machine", "T&K", kRackWithSlide, make, write_parameters}, argc, argv);
}
