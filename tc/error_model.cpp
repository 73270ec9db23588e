#include "tc/error_model.h"

#include <cmath>

namespace qt7 {
namespace {

constexpr double kFullTurn = 6.283185307;

double within_turn(double angle) {
  return angle == 0 ? 0 : angle - kFullTurn * std::floor(angle / kFullTurn);
}

struct Vector {
  double x, y, z;
};

// Error of the tip at a position. p is the probe's offset, F the rotary table's centre.
Vector tip_error(int type, const ErrorFunctions& e, const Vector& at, const Vector& p,
                 const Vector& F, bool with_table) {
  const auto [x, y, z] = at;
  const double X = x + p.x, Y = y + p.y, Z = z + p.z;
  if ((type & kBridge) && (type & kHorizontal)) {
    const double axx = e.axx + e.axx_y * y, axy = e.axy + e.axy_y * y, axz = e.axz + e.axz_y * y;
    const double azx = e.azx + e.azx_y * y, azy = e.azy + e.azy_y * y;
    return {e.dxx + e.dxx_y * y - e.dyx - e.dzx - e.dzx_y * y - axy * Z + axz * Y - e.ayy * p.z +
                e.ayz * p.y - azy * p.z + e.azz * Y,
            e.dyy - e.dzy - e.dzy_y * y - e.dxy - e.dxy_y * y - e.ayz * p.x + e.ayx * p.z -
                e.azz * p.x + azx * p.z - axz * p.x + axx * Z,
            e.dzz + e.dzz_y * y - e.dxz - e.dxz_y * y - e.dyz + azy * p.x - azx * Y - e.ayx * p.y +
                e.ayy * p.x - axx * Y + axy * p.x};
  }
  if (type & kBridge) {
    const double ayx = e.ayx + e.ayx_x * x, ayy = e.ayy + e.ayy_x * x;
    return {e.dxx - e.dyx - e.dyx_x * x - e.dzx - e.axy * Z + e.axz * p.y - ayy * Z + e.ayz * p.y -
                e.azy * p.z + e.azz * p.y,
            e.dyy + e.dyy_x * x - e.dzy - e.dxy - e.ayz * X + ayx * Z - e.azz * p.x + e.azx * p.z -
                e.axz * p.x + e.axx * Z,
            e.dzz - e.dxz - e.dyz - e.dyz_x * x - e.azx * p.y + e.azy * p.x - e.axx * p.y +
                e.axy * p.x - ayx * p.y + ayy * X};
  }
  if (type & (kBridgeport | kMicroKwq)) {
    return {e.dxx - e.dyx - e.dzx - e.axy * Z + e.axz * Y - e.ayy * Z + e.ayz * p.y - e.azy * p.z +
                e.azz * p.y,
            e.dyy - e.dzy - e.dxy - e.ayz * p.x + e.ayx * Z - e.azz * p.x + e.azx * p.z -
                e.axz * p.x + e.axx * Z,
            e.dzz - e.dxz - e.dyz + e.azy * p.x - e.azx * p.y + e.ayy * p.x - e.ayx * p.y +
                e.axy * p.x - e.axx * Y};
  }
  const double azx = e.azx + e.azx_y * y, azy = e.azy + e.azy_y * y;
  Vector error = {e.dxx - e.dyx - e.dzx - e.dzx_y * y - e.axy * Z + e.axz * Y - e.ayy * p.z +
                      e.ayz * p.y - azy * p.z + e.azz * Y,
                  e.dyy - e.dzy - e.dzy_y * y - e.dxy - e.ayz * p.x + e.ayx * p.z - e.azz * p.x +
                      azx * p.z - e.axz * p.x + e.axx * Z,
                  e.dzz + e.dzz_y * y - e.dxz - e.dyz + azy * p.x - azx * Y - e.ayx * p.y +
                      e.ayy * p.x - e.axx * Y + e.axy * p.x};
  if (with_table) {
    error.x += (Z - F.z) * e.ary + e.drx;
    error.y += e.dry - (Z - F.z) * e.arx;
    error.z += (Y - F.y) * e.arx - (X - F.x) * e.ary + e.drz;
  }
  return error;
}

double Determinant(const double m[3][3]) {
  return m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
         m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
         m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
}

}  // namespace

void volcomp(const ErrorGrid& table, CorrectionRequest& request) {
  constexpr double kRadians = 0.017453292520882225, kDegrees = 57.29577951;
  const bool with_table = request.with_table && (table.type() & kRotary);
  double angle = request.angle;
  if (with_table) angle = within_turn(angle * kRadians);

  double(&point)[3] = request.point;
  const double position[4] = {point[0], point[1], point[2], angle};
  const ErrorFunctions errors = table.at(position);
  const auto vector = [](const double v[3]) { return Vector{v[0], v[1], v[2]}; };
  const Vector error = tip_error(table.type(), errors, vector(point), vector(request.probe),
                                 with_table ? vector(request.centre) : Vector{0, 0, 0}, with_table);
  const int sign = request.direction == 0 ? -1 : request.direction == 1 ? 1 : 0;
  point[0] += sign * error.x;
  point[1] += sign * error.y;
  point[2] += sign * error.z;
  if (!with_table) return;
  if (request.direction == 0) angle -= errors.arz;
  request.angle = within_turn(angle) * kDegrees;
}

bool VolOffset(const ErrorGrid& table, const double point[3], const double target[3],
               double offset[3]) {
  const double position[4] = {point[0], point[1], point[2], 0};
  const ErrorFunctions e = table.at(position);
  const auto [x, y, z] = Vector{point[0], point[1], point[2]};
  const bool moving_bridge =
      (table.type() & (kBridge | kBridgeport)) && !(table.type() & kHorizontal);
  const double around_y = moving_bridge ? e.ayy_x * x : e.azy_y * y;
  const double around_x = moving_bridge ? e.ayx_x * x : e.azx_y * y;
  const double rz = e.axz + e.ayz + e.azz;
  const double ry = e.axy + e.ayy + e.azy + around_y;
  const double rx = e.axx + e.ayx + e.azx + around_x;
  const double m[3][3] = {{1, -rz, ry}, {rz, 1, -rx}, {-ry, rx, 1}};

  double b[3] = {target[0] - x, target[1] - y, target[2] - z};
  if (moving_bridge) {
    const double ayy = e.ayy + e.ayy_x * x;
    b[0] += e.dxx - e.dyx - e.dyx_x * x - e.dzx - e.axy * z - ayy * z;
    b[1] += e.dyy + e.dyy_x * x - e.dzy - e.dxy - e.ayz * x + (e.ayx + e.ayx_x * x + e.axx) * z;
    b[2] += e.dzz - e.dxz - e.dyz - e.dyz_x * x + ayy * x;
  } else {
    b[0] += e.dxx - e.dyx - e.dzx - e.dzx_y * y - e.axy * z + (e.azz + e.axz) * y;
    b[1] += e.dyy - e.dzy - e.dzy_y * y - e.dxy + e.axx * z;
    b[2] += e.dzz + e.dzz_y * y - e.dxz - e.dyz - (e.azx + e.azx_y * y) * y - e.axx * y;
  }
  const double whole = Determinant(m);
  if (whole == 0 || !std::isfinite(whole)) return false;
  for (int column = 0; column < 3; ++column) {
    double replaced[3][3];
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) replaced[i][j] = j == column ? b[i] : m[i][j];
    offset[column] = Determinant(replaced) / whole;
  }
  return true;
}

}  // namespace qt7
