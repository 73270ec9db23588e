#include "qt7/store/features/tolerance.h"

namespace qt7 {

AxisTable Tolerance = {}, TolResults = {}, UserTolResults = {};
int OutTol = kNotJudged;
FixedText<25> LastReportedName;

}  // namespace qt7
