// From the numbers of a plot to the dots of a device, and back.
#pragma once
#include <array>

#include "qt7/plot/language/commands.h"

namespace qt7::plot {

struct Point {
  double x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

// Whole dots, from the top left corner. They are reals because a zoomed view reaches far beyond any
// integer.
using Dot = Point;
struct DotBox {
  double x = 0, y = 0, width = 0, height = 0;
  bool operator==(const DotBox&) const = default;
};

// To the nearest integer, halves away from zero; what no int holds gives the nearest that does.
int dround(double value);

struct Transform {
  int unit = kMillimetres;
  std::array<Point, 3> dots_per_unit = {{{1, 1}, {1, 1}, {1, 1}}};  // by Unit
  double bottom_row = 0;            // millimetres and inches count upwards from it
  bool rows_count_upwards = false;  // as a pen plotter's do: y is never turned
  Point data_offset, scale = {1, 1}, offset;

  void set_dots_per_mm(Point dots);  // and per inch

  Dot dot(Point point) const;
  Point size(double width, double height) const;  // in dots
  Point point(Dot dot) const;                     // the inverse of dot
  // The rectangle that has x, y as the corner with the lower values. Its size is never negative.
  DotBox box(double x, double y, double width, double height) const;

  int Xcomp(double x) const { return dround(dot({x, 0}).x); }
  int Ycomp(double y) const { return dround(dot({0, y}).y); }
  int Wcomp(double width) const { return dround(size(width, 0).x); }
  int Hcomp(double height) const { return dround(size(0, height).y); }

  bool turns_y() const { return unit != kPixels && !rows_count_upwards; }
  bool rows_count_downwards() const { return unit == kPixels && !rows_count_upwards; }
};

}  // namespace qt7::plot
