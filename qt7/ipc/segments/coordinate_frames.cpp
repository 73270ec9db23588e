#include "qt7/ipc/segments/coordinate_frames.h"

namespace qt7 {
namespace {

struct Vector {
  double v[3];
};

Vector times(const double m[3][3], const Vector& a) {
  Vector result;
  for (int i = 0; i < 3; ++i) result.v[i] = m[i][0] * a.v[0] + m[i][1] * a.v[1] + m[i][2] * a.v[2];
  return result;
}

Vector transposed_times(const double m[3][3], const Vector& a) {
  Vector result;
  for (int i = 0; i < 3; ++i) result.v[i] = m[0][i] * a.v[0] + m[1][i] * a.v[1] + m[2][i] * a.v[2];
  return result;
}

void turn_with_table(bool position, const AlignRec& table, const double rotation[3][3],
                     double point[3], bool back) {
  if (table.state != 1) return;
  Vector p = {{point[0], point[1], point[2]}};
  if (position)
    for (int i = 0; i < 3; ++i) p.v[i] -= table.origin[i];
  p = times(table.matrix, p);
  p = back ? transposed_times(rotation, p) : times(rotation, p);
  p = transposed_times(table.matrix, p);
  for (int i = 0; i < 3; ++i) point[i] = p.v[i] + (position ? table.origin[i] : 0);
}

}  // namespace

void a_mach2part(const double from[3], bool position, const AlignRec& alignment, double to[3]) {
  Vector p = {{from[0], from[1], from[2]}};
  if (alignment.state == 1) {
    if (position)
      for (int i = 0; i < 3; ++i) p.v[i] -= alignment.origin[i];
    p = transposed_times(alignment.matrix, p);
  }
  for (int i = 0; i < 3; ++i) to[i] = p.v[i];
}

void a_part2mach(const double from[3], bool position, const AlignRec& alignment, double to[3]) {
  Vector p = {{from[0], from[1], from[2]}};
  if (alignment.state == 1) {
    p = times(alignment.matrix, p);
    if (position)
      for (int i = 0; i < 3; ++i) p.v[i] += alignment.origin[i];
  }
  for (int i = 0; i < 3; ++i) to[i] = p.v[i];
}

void a_raw2trans(bool position, const AlignRec& table, const double rotation[3][3],
                 double point[3]) {
  turn_with_table(position, table, rotation, point, false);
}

void a_trans2raw(bool position, const AlignRec& table, const double rotation[3][3],
                 double point[3]) {
  turn_with_table(position, table, rotation, point, true);
}

}  // namespace qt7
