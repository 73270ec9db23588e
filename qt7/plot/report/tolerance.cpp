#include "qt7/plot/report/tolerance.h"

namespace qt7 {

AxisTable Tolerance = {}, TolResults = {}, UserTolResults = {};
int OutTol = kNotJudged;

}  // namespace qt7
