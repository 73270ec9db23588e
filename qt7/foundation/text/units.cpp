// Values between the system's units and the operator's.
#include "qt7/foundation/text/units.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"

namespace qt7 {
namespace {

// A fraction this close to a whole minute is one that decimal input or a division has missed.
constexpr double kNearlyWhole = 0.00000001;

UnitModes default_modes() { return {}; }
UnitModes (*unit_source)() = default_modes;

// An angle as typed in the given format: radians, or degrees when as_degrees is set.
double typed_angle(double value, int format, bool as_degrees) {
  if (format == 1) return as_degrees ? value : value * CCDEGTORAD;
  if (format == 2) return as_degrees ? getdeg(value) : getdeg(value) * CCDEGTORAD;
  return as_degrees ? value / CCDEGTORAD : value;
}

}  // namespace

void set_unit_source(UnitModes (*source)()) { unit_source = source ? source : default_modes; }

UnitModes unit_modes() { return unit_source(); }

double getdms(double degrees) {
  double whole = std::trunc(degrees);
  const double minutes = (degrees - whole) * 60;
  double whole_minutes = std::trunc(minutes);
  double part_of_minute = minutes - whole_minutes;
  // 10.1 degrees are 6 minutes, not 5 minutes and 60 seconds.
  if (std::fabs(part_of_minute) + kNearlyWhole > 1) {
    whole_minutes += std::copysign(1, part_of_minute);
    part_of_minute = 0;
    if (std::fabs(whole_minutes) >= 60) {
      whole += std::copysign(1, whole_minutes);
      whole_minutes = 0;
    }
  }
  return whole + whole_minutes / 100 + part_of_minute * 60 / 10000;
}

double getdeg(double dd_mmss) {
  const double whole = std::trunc(dd_mmss);
  const double minutes_seconds = (dd_mmss - whole) * 100;
  const double minutes = std::trunc(minutes_seconds);
  const double seconds = minutes_seconds - minutes;
  if (std::fabs(seconds) + kNearlyWhole > 1)
    return whole + (minutes + std::copysign(1, seconds)) / 60;
  return whole + minutes / 60 + seconds * 100 / 3600;
}

double rounded_dms(double dd_mmss, int decimals) {
  constexpr double kSteps[] = {1, 6, 60, 360, 3600};  // of a degree, by decimals
  constexpr int kMostDecimals = 8;                    // finer steps than a double tells apart
  if (decimals > kMostDecimals || !std::isfinite(dd_mmss)) return dd_mmss;
  const int table_decimals = std::clamp(decimals, 0, 4);
  const double steps = kSteps[table_decimals] * std::pow(10.0, std::max(decimals - 4, 0));
  return getdms(std::round(getdeg(dd_mmss) * steps) / steps);
}

void UserAxis(int kind, double& value) {
  const UnitModes modes = unit_modes();
  switch (kind) {
    case kLength:
      if (modes.inch) value /= kMmPerInch;
      break;
    case kAngle:
      if (modes.angle_format == 1) value /= CCDEGTORAD;
      if (modes.angle_format == 2) value = getdms(value / CCDEGTORAD);
      break;
    case kTemperature:
      if (modes.fahrenheit) value = value * 1.8 + 32;
      break;
    case kAngleFirst:
    case kAngleSecond:
      value /= CCDEGTORAD;
      break;
    default:
      break;
  }
}

int GetUserUnits(int kind, double& value) {
  if (kind > kAngleSecond) return kErrBadRequest;
  if (kind == kPercent)
    value *= 100;
  else
    UserAxis(kind, value);
  return kOk;
}

void SystemAxis(int kind, double& value) { SystemAxis(kind, value, unit_modes()); }

void SystemAxis(int kind, double& value, const UnitModes& modes) {
  switch (kind) {
    case kLength:
      if (modes.inch) value *= kMmPerInch;
      break;
    case kAngle:
      value = typed_angle(value, modes.angle_format, false);
      break;
    case kTemperature:
      if (modes.fahrenheit) value = (value - 32) * 5 / 9;
      break;
    case kAngleFirst:
      value = typed_angle(value, modes.angle_format, true);
      break;
    case kAngleSecond:
      value = typed_angle(value, modes.second_angle_format, true);
      break;
    default:
      break;
  }
}

void ArgumentUnits(int kind, double& value) {
  if (kind == kPercent)
    value *= 0.01;
  else
    SystemAxis(kind, value);
}

}  // namespace qt7
