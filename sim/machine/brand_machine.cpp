// A simulated machine with the brand controller. Without a machine this is what the port table's
// "SERVO" entry names.
#include "sim/machine/controllers/brand.h"
#include "sim/machine/controllers/program_state.h"
#include "sim/machine/controllers/simulation.h"

int main(int argc, char** argv) {
  using namespace qt7::sim;
  const auto make = [](Machine& machine) -> std::unique_ptr<Controller> {
    return std::make_unique<BrandController>(machine, line_aims_at_surface);
  };
  constexpr int32_t kRackWithLine = 1;  // this controller has no outputs for a door and a slide
  return simulate({"brand_machine", "VAREL", kRackWithLine, make}, argc, argv);
}
