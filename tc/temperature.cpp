#include "tc/temperature.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <sstream>
#include <string>

#include "qt7/foundation/safe_file.h"
#include "tc/error_table.h"

namespace qt7 {
namespace {

struct Correction {
  double x = 0, y = 0, z = 0;
};

double parameter(const Temperatures& t, std::size_t index) {
  return index < t.parameters.size() ? t.parameters[index] : 0;
}

double expansion(double temperature, double coefficient) {
  return (temperature - 20) * coefficient;
}

// The warm part is where the ball is, and the offsets of the tips were measured by the same scales.
Correction correct_pt_manual(const Temperatures& t, const double m[3], const double p[3],
                             const double at_rest[3]) {
  const double part = expansion(t.sensors[0], t.coefficient);
  const auto along = [&](int axis) {
    return -(expansion(t.sensors[axis + 1], t.scale_coefficients[axis]) - part) *
           (m[axis] + p[axis] - at_rest[axis]);
  };
  return {along(0), along(1), along(2)};
}

Correction correct_pt_brenta(const Temperatures& t, const double m[3], const double p[3]) {
  enum { SUPPLY, Xf, Xo, Xw, Xb, Yo, Ye1, Ye2, Zo, Ze, Zh, Zb, Zr, Zl };
  const auto at = [&](int index) { return parameter(t, index); };
  const auto e = [&](int sensor, double coefficient) {
    return expansion(t.sensors[sensor], coefficient);
  };
  constexpr double kAluminium = 2.34e-05, kSteel = 1.15e-05, kGranite = 6.5e-06;
  const double k = std::sqrt(6.413551687841178e-07);
  const auto S = [k](double u) { return std::exp(k * u) - std::exp(-k * u); };
  const auto C = [k](double length) { return (std::exp(-k * length) + std::exp(k * length)) * k; };
  const double* theta = t.sensors;
  // The length of the Z beam has a further term that no file states; it counts as 0.
  const double z_beam = at(Ze) + at(Zb) - at(Zo) + p[2];

  const double ux = m[0] - at(Xo) - p[0], vx = at(Xf) + at(Xo) - m[0] - p[0];
  const double x = S(ux) * (theta[2] - 20) * 1.49e-05 / C(1000) - e(2, kAluminium) * ux -
                   e(1, kSteel) * p[0] - e(14, kGranite) * vx + e(2, kAluminium) * at(Xf) +
                   (at(Zb) - z_beam) * (theta[8] - theta[9]) * at(Zl) * kAluminium / at(Xw);

  const double uy = m[1] + at(Yo) - p[1], wy = at(Ye1) + uy - at(Ye2) + p[1];
  const double y = -e(11, kGranite) * uy - S(uy) * (theta[11] - 20) * 2.0e-06 / C(1300) -
                   e(9, kAluminium) * at(Ye1) - e(1, kSteel) * p[1] + e(14, kGranite) * wy +
                   e(6, kAluminium) * at(Ye2) + (at(Zr) - m[2]) * (theta[5] - theta[7]) * 3.05e-05;

  const double uz = at(Zo) - at(Zh) + m[2] - p[2];
  const double xb = at(Xf) + at(Xo) - m[0] - p[0] - at(Xb);
  const double theta_b = (at(Xw) - xb) / at(Xw) * theta[9] + xb / at(Xw) * theta[8];
  const double z = S(uz) * (theta[1] - 20) * 1.49e-05 / C(1000) - e(1, kAluminium) * uz -
                   expansion(theta_b, kAluminium) * at(Zb) - e(6, kAluminium) * at(Ze) -
                   e(1, kSteel) * p[2] + e(1, kAluminium) * at(Zo) + e(4, kSteel) * z_beam;
  return {-x, -y, -z};
}

Correction correct_pt_kwq(const Temperatures& t, const double m[3], const double p[3]) {
  enum {
    ztab_br,
    ry,
    rz,
    xtb_sc,
    ytb_cr,
    xcar,
    xcar_y,
    xcar_z,
    xex,
    yrail,
    zrail,
    xtab,
    ytab,
    ztab
  };
  const auto at = [&](int index) { return parameter(t, index); };
  constexpr double kSteel = 1.15e-05;
  const auto e = [&](int sensor) { return expansion(t.sensors[sensor], kSteel); };
  const double* theta = t.sensors;
  const auto from_centre = [&](int axis) {
    return m[axis] - p[axis] - (t.positive_limits[axis] + t.negative_limits[axis]) / 2;
  };
  // Factors of the model that no file states.
  constexpr double q1 = 0, q2 = 0, q3 = 0;
  // Expansion of a beam whose temperature is known at both ends and in the middle.
  const auto beam = [&](double v, int first, double cubic, double quadratic) {
    const double low = theta[first], middle = theta[first + 1], high = theta[first + 2];
    return (v * v * v * (high + low - 2 * middle) * cubic +
            ((low - high) * v * quadratic + (middle - 20)) * v) *
           kSteel;
  };

  const double x = (from_centre(0) - at(xex)) * q1 * kSteel - (at(xtb_sc) - at(xex)) * e(12) +
                   0.7 * at(zrail) * q2 + 0.6 * at(xcar) * e(14) +
                   (theta[11] - theta[14]) * m[1] * 2.3e-05 - at(yrail) * e(10) +
                   (at(xtab) - m[0]) * e(15);
  const double y = beam(from_centre(1), 3, 2.666666666666667e-06, 0.001) +
                   (at(ytab) - m[1] + p[1]) * e(15) - at(xcar_y) * e(14) -
                   1.29 * at(ytb_cr) * e(12) + at(ry) * e(10) +
                   p[1] * expansion(theta[10], 2.34e-05);
  const double z = beam(from_centre(2), 6, 2.0519134092541294e-06, 0.0008771929824561404) +
                   1.35 * at(rz) * q3 + 0.8 * at(xcar_z) * e(11) +
                   0.3 * p[2] * expansion(theta[10], 2.34e-05) +
                   1.1 * (at(ztab) - m[2]) * expansion(t.part, t.coefficient);
  return {-x, -y, -z};
}

}  // namespace

Temperatures::Temperatures() { std::fill(std::begin(sensors), std::end(sensors), 20.0); }

void Temperatures::read_parameters() {
  std::string text;
  if (read_file(kFile, text) != 0) return;
  std::istringstream lines(text);
  std::string line;
  std::getline(lines, line);  // a title
  std::vector<double> numbers;
  double number = 0;
  while (std::getline(lines, line)) {
    if (line.starts_with('#') || line.find_first_not_of(" \t\r") == std::string::npos) continue;
    printf("INIT TEMPCOMP.....: %s\n", line.c_str());
    sscanf(line.c_str(), "%*s %lf", &number);  // another word repeats the number before
    numbers.push_back(number);
  }
  if (numbers.empty() || !(numbers[0] >= 0 && numbers[0] <= 32767)) return;
  model = static_cast<int>(numbers[0]);
  parameters.assign(numbers.begin() + 1, numbers.end());
  if (model == kManualModel) {
    for (std::size_t i = 0; i < 3 && i < parameters.size(); ++i)
      scale_coefficients[i] = parameters[i] * 1e-6;
  } else if (model & (kBridge | kHorizontal)) {
    printf("thermcomp: terms of the temperature model that no file states count as 0\n");
  }
}

void Temperatures::update(const double values[32], const int16_t states[32]) {
  std::copy_n(values, 32, sensors);
  if (states[1] == 0 || states[2] == 0) return;
  part = part_sensor == 3 ? (sensors[1] + sensors[2]) / 2 : sensors[part_sensor];
}

void Temperatures::correct(double point[3], const double probe[3], const double at_rest[3],
                           int direction) const {
  if (!on) return;
  Correction sum;
  const auto add = [&sum](const Correction& c) {
    sum.x += c.x;
    sum.y += c.y;
    sum.z += c.z;
  };
  if (model == kManualModel) {
    add(correct_pt_manual(*this, point, probe, at_rest));
  } else {
    if (model & kBridge) add(correct_pt_brenta(*this, point, probe));
    if (model & kHorizontal) add(correct_pt_kwq(*this, point, probe));
  }
  const double sign = direction == 0 ? -1 : direction == 1 ? 1 : 0;
  point[0] += sign * sum.x;
  point[1] += sign * sum.y;
  point[2] += sign * sum.z;
}

}  // namespace qt7
