// Where the program differs from run_program.

#include "qt7/foundation/wiring.h"
#include "qt7/link/link_roles.h"
#include "tests/cad/model_fixture.h"
#include "tests/fuzz/readers.h"

namespace qt7 {
namespace {

// A program may loop for ever, as long as its operator can abort it.
class ImpatientStation : public LoneStation {
  int CheckForAction(const char* caller) override {
    return --fuzz::commands_to_go < 0 ? kErrAborted : LoneStation::CheckForAction(caller);
  }
};

}  // namespace

Station& the_station() { return only<ImpatientStation>(); }
plot::PlotScreen& plot::the_plot_screen() { return only<test::ModelScreen>(); }

}  // namespace qt7
