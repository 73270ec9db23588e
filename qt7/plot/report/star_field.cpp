#include "qt7/plot/report/star_field.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/plot/report/report_axes.h"

namespace qt7 {
namespace {

constexpr double kNothing = 1e-6;  // smaller amounts and tolerances count as none

bool is_outside(double amount) { return !(std::abs(amount) <= kNothing); }

}  // namespace

std::string nsdraw_star(double out_of_tolerance, double value, double nominal, double upper,
                        double lower, int width, int decimals) {
  if (is_outside(out_of_tolerance)) return fixed_text(out_of_tolerance, width, decimals);
  const double band = upper - lower;
  if (!(band > kNothing)) return std::string(width, ' ');
  std::string field(width, '-');
  const double place = std::clamp(width * (value - nominal - lower) / band, 0.0, width - 1.0);
  field[static_cast<std::size_t>(place)] = '*';
  return field;
}

std::string draw_star(const AxisTable& results, const AxisTable& tolerance, int axis, int width,
                      int decimals) {
  // The deviation, not the value: 359.9 degrees lie beside a nominal of 0.
  double out = results.values[2][axis], deviation = results.values[1][axis],
         upper = tolerance.values[1][axis], lower = tolerance.values[2][axis];
  if (shown_as_dms(axis)) {
    if (is_outside(out)) {
      const std::string text = ReturnDMSstring(out);
      return std::string(std::max<int>(0, width - static_cast<int>(text.size())), ' ') + text;
    }
    for (double* angle : {&deviation, &upper, &lower}) *angle = dms_to_degs(*angle);
  }
  return nsdraw_star(out, deviation, 0, upper, lower, width, decimals);
}

std::string axis_star(const AxisTable& results, const AxisTable& tolerance, int axis, int width,
                      int decimals) {
  const auto& [measured, deviation, out] = results.values;
  const auto& [nominal, upper, lower] = tolerance.values;
  if (axis == axis::T)
    return nsdraw_star(out[axis], deviation[axis], 0, nominal[axis] + results.bonus, 0, width,
                       decimals);
  if (axis == axis::P)
    return nsdraw_star(out[axis], deviation[axis] - lower[axis], 0, upper[axis] - lower[axis], 0,
                       width, decimals);
  return draw_star(results, tolerance, axis, width, decimals);
}

bool shown_as_dms(int axis) { return axis_unit(axis) == kAngle && unit_modes().angle_format == 2; }

double dms_to_degs(double ddd_mmss) { return getdeg(ddd_mmss); }

std::string ReturnDMSstring(double ddd_mmss) {
  constexpr int kWidth = 10;
  if (!std::isfinite(ddd_mmss)) return format_text("%*f", kWidth, ddd_mmss);
  const long long seconds = std::llround(std::abs(getdeg(ddd_mmss)) * 3600);
  const std::string text = format_text("%s%lld.%02lld.%02lld", ddd_mmss < 0 && seconds ? "-" : "",
                                       seconds / 3600, seconds / 60 % 60, seconds % 60);
  return format_text("%*s", kWidth, text.c_str());
}

}  // namespace qt7
