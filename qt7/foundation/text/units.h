// Values between the system's units (mm, radians, Celsius) and those the operator works in.
#pragma once
#include <cstdint>

namespace qt7 {

inline constexpr double CCDEGTORAD = 0.017453292519943295;
inline constexpr double kMmPerInch = 25.4;

enum UnitKind { kNoUnit, kLength, kAngle, kPercent, kTemperature, kAngleFirst, kAngleSecond };

// Angle formats: 1 decimal degrees, 2 DD.MMSS, others radians.
struct UnitModes {
  int32_t inch = 0;
  int32_t angle_format = 1;
  int32_t second_angle_format = 1;
  int16_t fahrenheit = 0;
};
// Asked at every conversion. The status segment's owner sets it; until then millimetres and
// degrees.
void set_unit_source(UnitModes (*source)());
UnitModes unit_modes();

double getdms(double degrees);
double getdeg(double dd_mmss);
// For showing: rounds whole seconds, minutes or degrees, whichever the last decimal stands for. So
// 44.595996 with two decimals is 45.00, not 44.60.
double rounded_dms(double dd_mmss, int decimals);
void UserAxis(int kind, double& value);
int GetUserUnits(int kind,
                 double& value);  // as UserAxis, percentages too; -110 for an unknown kind
void SystemAxis(int kind, double& value);
void SystemAxis(int kind, double& value, const UnitModes&);  // from other units than the present
// SystemAxis and percentages: what arguments of commands go through.
void ArgumentUnits(int kind, double& value);

}  // namespace qt7
