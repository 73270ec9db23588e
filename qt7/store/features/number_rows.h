// The numbers that a record has by name, as CIR1.X: rows of the table of numeric extensions.
// A row's number is also the index of its value, but for those that are second names of one.
#pragma once
#include <cstdint>

namespace qt7::number {

// clang-format off
enum Row : uint8_t {
  x, y, z,
  polar_radius, polar_angle,     // U, V: in the standard plane
  distance, azimuth, elevation,  // L, M, N: from the origin
  i, j, k,
  radius, diameter, angle, form, deviation, tolerance, vector_deviation,
  b, c, e, g, h, o, q, w,        // the older language's; no record has them any more
  sc1, sc2, sc3, sdv,            // second names of radius, diameter, angle and deviation
  min, max, mean,
  kind, points, min_point, max_point, time, is_system, is_corrected, length,
  scan_points, scan_first, scan_total,        // second names of points, min_point, max_point
  plain_x, plain_y, plain_z, plain_w, plain_h,  // as stored, without an alignment
  variable, whole,
  loop_counter, loop_start, loop_end, loop_step,
  command,
  display, colour,
  nth_x, nth_y, nth_z, nth_i, nth_j, nth_k, nth_diameter,  // with a subscript
  start_angle, end_angle, fill, method, line_width, line_size,
  any_name,                      // a statistics record names its own
  feedback,
  sorted_1, sorted_2, sorted_3, old_place, new_place,
  sort_min, sort_max, sort_form, min_1, min_2, min_3, max_1, max_2, max_3, sort_mean,
  between,                       // a distance's own value
  error, count,
  kRows
};
// clang-format on

}  // namespace qt7::number
