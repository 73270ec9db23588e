// An angle as the position displays beside the machine show it.
#pragma once
#include "qt7/foundation/text/units.h"

namespace qt7 {

enum AngleUnit : int { kRadians = 0, kDegrees = 1, kPackedDegrees = 2 };  // the last: D.MMSS

// decimals: that will be shown.
inline double deg2what(double degrees, int unit, int decimals) {
  return unit == kRadians         ? degrees * CCDEGTORAD
         : unit == kPackedDegrees ? rounded_dms(getdms(degrees), decimals)
                                  : degrees;
}

}  // namespace qt7
