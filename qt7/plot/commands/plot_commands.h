// The commands PLOT and FORMPLOT.
#pragma once

namespace qt7::plot {

void register_plot_handlers();  // all of them, and the values behind "PLOT."

void register_drawing_handlers();
void register_form_plot_handlers();

}  // namespace qt7::plot
