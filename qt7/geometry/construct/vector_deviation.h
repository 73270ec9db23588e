// How far a sheet-metal feature lies from its nominal place, and on which side of the sheet.
#pragma once
#include <cstddef>

#include "qt7/store/records.h"

namespace qt7 {

extern int DevSign;  // 0: deviations along the surface's normal are negative; 1: those against it

inline constexpr std::size_t kVectorDeviationAt = 208;  // in a sheet-metal feature's record

// nominal: X, Y and Z in part coordinates.
double vector_deviation(const FeatureRec& feature, const double nominal[3]);

}  // namespace qt7
