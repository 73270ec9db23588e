// Whole numbers from computed ones.
#pragma once
#include <cstdint>

namespace qt7 {

// A value that misses the next whole number by 1e-10 becomes one that reaches it.
double RoundEpsilonForInteger(double value);
// Cut to a 32-bit number; values outside take the nearest limit.
int32_t cut_number(double value);
int32_t whole_number(double value);  // the same after RoundEpsilonForInteger

}  // namespace qt7
