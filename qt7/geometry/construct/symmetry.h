// Lines and planes that lie midway between two features.
#pragma once
#include "qt7/foundation/error_codes.h"
#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int sym_line(const FeatureRec& first, const FeatureRec& second, FeatureRec& out);

// Features that aren't both planes: the plane midway between their positions. mode, for parallel
// planes: the normal is that of the first (0), of the second (1), or the mean of both.
[[nodiscard]] int sym_plane(const FeatureRec& first, const FeatureRec& second, FeatureRec& out,
                            int mode);

struct CommonPerpendicular {
  double point[3];      // on the first line
  double direction[3];  // from there to the second line
  double distance;
  double angle;  // between the lines, radians
};
[[nodiscard]] int fi3dli(const FeatureRec& first, const FeatureRec& second,
                         CommonPerpendicular& out);

// Where a line meets the plane n . x + e = 0 (its offset has the other sign than everywhere else).
[[nodiscard]] int filipl(const double point[3], const double direction[3], const double n[3],
                         double e, FeatureRec& out);

}  // namespace qt7
