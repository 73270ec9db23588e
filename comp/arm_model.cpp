#include "comp/arm_model.h"

#include <algorithm>
#include <cmath>

namespace qt7::comp {
namespace {

enum CorrectionType {
  kToTrue = 0,
  kToMachine = 1,
  kUnchanged = 2,
  kToTrueTurned = 10,
  kTablesToMachine = 11,
  kTablesToMachineToo = 12,
};
constexpr int kSecondArm = 2;

struct Vector {
  double x, y, z;
};
using AxisErrors = std::array<double, kAxisTables>;

// Of the three axes, with their constants; rotation is their sum about X, Y and Z.
struct Errors {
  AxisErrors x, y, z;
  Vector rotation;
};

void bend(const ArmMachine& machine, double sign, const Vector& e, double height, Vector& p) {
  const auto& [first, second, third] = machine.bending;
  p.y -= sign * first.at(std::abs(p.y)) * height * 1e-6;
  p.y += sign * std::abs(p.y) * second.at(std::abs(height)) * 1e-6;
  const double tilt = sign * height * third.at(std::abs(p.y)) * 1e-9;
  p.z += tilt * (p.y + e.y);
  p.y -= tilt * e.z;
}

AxisErrors errors_along(const ArmAxis& axis, double value) {
  constexpr int kIntervals = kAxisSamples - 1;
  AxisErrors errors = {};
  if (axis.step == 0 || !(value >= axis.start && value <= axis.start + kIntervals * axis.step))
    return errors;
  const double place = (value - axis.start) / axis.step;
  const int i = static_cast<int>(std::clamp<double>(place, 0, kIntervals - 1));
  for (int k = 0; k < kAxisTables; ++k) {
    const double* table = axis.tables[k];
    errors[k] = table[i] + (place - i) * (table[i + 1] - table[i]);
  }
  return errors;
}

Errors errors_at(const ArmMachine& machine, const Vector& p) {
  const auto& [x, y, z] = machine.axes;
  Errors e = {errors_along(x, p.x),
              errors_along(y, machine.arm == kSecondArm ? -p.y : p.y),
              errors_along(z, z.reference - p.z),
              {}};
  e.x[4] += z.constant;
  e.x[5] -= x.constant;
  (machine.mode == ArmMode::kBendingProfile ? e.z : e.y)[3] += y.constant;
  e.rotation = {e.x[3] + e.y[3] + e.z[3], e.x[4] + e.y[4] + e.z[4], e.x[5] + e.y[5] - e.z[5]};
  return e;
}

// Both in millionths of the unit of length; t is the probe's extension.
Vector stiff_arm_error(const ArmMachine& machine, const Errors& e, const Vector& t,
                       const Vector& p) {
  const Vector& r = e.rotation;
  const double along = machine.mode == ArmMode::kLongAxis
                           ? machine.axes[0].constant * p.y + (machine.long_axis.at(p.x) - e.x[0]) *
                                                                  p.y * 1000 /
                                                                  machine.axes[1].reference
                           : -e.x[5] * p.y;
  return {along - (e.x[4] + e.y[4]) * p.z - r.y * t.z - r.z * t.y,
          r.z * t.x - (r.x * t.z + (e.x[3] + e.y[3]) * p.z), e.x[3] * p.y + r.x * t.y + r.y * t.x};
}

Vector bent_arm_error(const ArmMachine& machine, const Errors& e, const Vector& t, const Vector& p,
                      double height) {
  const auto& [x, y, z] = machine.axes;
  const Vector& r = e.rotation;
  const double load = std::abs(p.y / (y.reference - y.start) * height / (z.reference - z.start));
  const Vector u = {load * x.bending, load * y.bending, load * z.bending};
  const double roll = r.x + u.y + u.x, yaw = u.z + r.z;
  return {e.x[4] * height - (t.y * yaw + t.z * r.y) - (u.z + e.x[5] - e.z[5]) * p.y,
          (u.x + e.x[3]) * height + t.x * yaw - t.z * roll,
          t.y * roll + t.x * r.y + (u.y + u.x + e.x[3] + e.z[3]) * p.y};
}

}  // namespace

// The fraction runs from 1 to 2, a whole step beside the usual one: the machines' files fit that.
double StepTable::at(double place) const {
  const double steps = place / step;
  const int count = static_cast<int>(values.size());
  if (count == 0 || !(steps > -1 && steps < count + 1)) return 0;
  const int i = static_cast<int>(steps);
  const auto entry = [&](int n) { return values[std::clamp(n, 1, count) - 1]; };
  return entry(i) + (entry(i + 1) - entry(i)) * (place - (i - 1) * step) / step;
}

void correct_arm_point(const ArmMachine& machine, int type, const double extension[3],
                       double point[3]) {
  if (type == kUnchanged) return;
  const bool back = type == kToMachine || type == kTablesToMachine || type == kTablesToMachineToo;
  const double sign = back ? -1 : 1, height = arm_height(machine, point);
  const Vector t = {extension[0], extension[1], extension[2]};
  Vector p = {point[0], point[1], point[2]};
  if (type == kToTrue || type == kToMachine) bend(machine, sign, t, height, p);

  const Errors e = errors_at(machine, p);
  const Vector turned = machine.mode == ArmMode::kBendingProfile
                            ? bent_arm_error(machine, e, t, p, height)
                            : stiff_arm_error(machine, e, t, p);
  const auto change = [&](double by_angles, int k) {
    return sign * (by_angles + (e.x[k] + e.y[k] + e.z[k]) * 1000) / 1e6;
  };
  p = {p.x + change(turned.x, 0), p.y + change(turned.y, 1), p.z + change(turned.z, 2)};
  if (type == kToTrueTurned) p = {p.y, -p.x, p.z};
  point[0] = p.x, point[1] = p.y, point[2] = p.z;
}

}  // namespace qt7::comp
