// The probe's wrist with its angles A and B, and the rotary table's angles and dead zone. The
// commanded wrist angles are those of the tip in the status segment, the reached ones vtalk.AB; -1
// in A: not known.
#pragma once
#include <cstdint>

#include "qt7/foundation/error_codes.h"

namespace qt7 {

inline constexpr double kUnknownWrist = -1, kAssumedWrist[] = {90, -90};  // where none can be read

[[nodiscard]] int turnwristoff();
[[nodiscard]] int turnwriston(char ability);
bool wrist_check();               // it must turn
[[nodiscard]] int fix_wrist();    // checks the commanded angles and rounds them to the head's steps
[[nodiscard]] int wristdriver();  // turns it
[[nodiscard]] int twistwrist();   // likewise, when it is switched on
[[nodiscard]] int turn_if_needed();  // before a move
[[nodiscard]] int manualwrist();     // it was turned by hand
void forget_wrist(int32_t probe);    // after a failed turn; switches that probe on again
void forget_wrist_position();        // at the start of a program
bool same_wrist(const double a[2], const double b[2]);  // unset angles are those found instead
[[nodiscard]] int SaveStartWrist();  // of a qualification; the head stays as it is
void SaveEndWrist();
int WristCheck(double& a, double& b);

// Table angles in degrees; direction +1 or -1.
double ufxmakepos(double angle);  // in 0 to 360
bool ufxpostravelisless(double from, double to);
bool in_dead_zone(int direction, double from, double to);
// The target in vtalk.W is unwound so that the table turns in this direction.
[[nodiscard]] int upxabstabmove(double from, int direction, double to);

}  // namespace qt7
