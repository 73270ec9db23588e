// The field of a report line that shows where a value lies between its limits, and angles as text.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/features/tolerance.h"

namespace qt7 {

// "---*------", blanks without a tolerance, or the amount outside it as a number.
std::string nsdraw_star(double out_of_tolerance, double value, double nominal, double upper,
                        double lower, int width, int decimals);
// The same for an axis in the operator's units.
std::string draw_star(const AxisTable& results, const AxisTable& tolerance, int axis, int width,
                      int decimals);
// The field of any axis, in a report by true position or not.
std::string axis_star(const AxisTable& results, const AxisTable& tolerance, int axis, int width,
                      int decimals);

// Whether a line of the system's own layouts ends with the amount outside.
bool is_line_outside(std::string_view line);

bool shown_as_dms(int axis);  // by the operator's choice of angles
double dms_to_degs(double ddd_mmss);
std::string ReturnDMSstring(double ddd_mmss);  // 12.3045 is "  12.30.45"

}  // namespace qt7
