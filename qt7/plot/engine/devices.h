// The devices that a plot can be for, and their sizes.
#pragma once
#include "qt7/plot/language/transform.h"

namespace qt7::plot {

// 1 to 5 are the plotters of older programs. From 6 on each printer has two: upright and turned.
inline constexpr int kScreenDevice = 0, kFirstPrinterDevice = 6, kLastPrinterDevice = 11;

inline constexpr Point kSmallestDisplay = {800, 600};  // also counts where there is none

struct DeviceSize {
  Point dots, millimetres, inches;

  Point in(int unit) const {
    return unit == kMillimetres ? millimetres : unit == kInches ? inches : dots;
  }
  Point dots_per_mm() const { return {dots.x / millimetres.x, dots.y / millimetres.y}; }
};

// On the screen a millimetre is as large as lets the configured screen's size fit the display.
DeviceSize Aspect2(int device, Point display_size);

}  // namespace qt7::plot
