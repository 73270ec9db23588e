// Pixels of the plot colours, which part programs, CAD models and the colour file know by name.
#pragma once
#include <string_view>

namespace qt7 {

void InitPlotColorMap();
unsigned long GetPlotColorPixel(std::string_view color_name);
unsigned long plot_color_pixel(int number);  // beyond the last colour: that one

}  // namespace qt7
