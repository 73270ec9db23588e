// The real model, in a window without a display.

#include "qt7/foundation/wiring.h"
#include "qt7/cad/cad_roles.h"
#include "tests/cad/model_fixture.h"

namespace qt7 {

CadModel& the_cad_model() { return cad::model(); }
plot::ShownModel& plot::the_shown_model() { return cad::shown_model(); }
plot::PlotScreen& plot::the_plot_screen() { return only<test::ModelScreen>(); }

}  // namespace qt7
