// Expressions of part programs: numbers, names with extensions, operators and functions.
//
// The conditional operator binds tightest, then comparisons, then logic, then signs and powers;
// sums bind loosest: 1 + 2 < 3 is 1 + (2 < 3).
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/language/keywords.h"
#include "qt7/store/records.h"

namespace qt7 {

// 0 with the value, or the first error; the value then holds 0. Nothing but blanks is 0.
int expr(std::string_view text, double& value);

// Value of NAME, NAME.EXT or NAME[n]; error is 0 or why there is none.
double DoIdent(std::string_view identifier, int& error);
// Name without extension that was evaluated last, for messages about it.
const std::string& ExprName();

// Position (true) or direction (false) of the record in part coordinates and the operator's units.
// -1 when its kind has none.
int GetXYZIJKinfo(FeatureRec& feature, bool position);

// The random generator starts again as in a fresh process.
void reset_expressions();

}  // namespace qt7
