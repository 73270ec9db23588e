// What an automatic command still needs of the operator before its hits: a place that tells a
// sphere's pole or the side from which a line or plane is probed; and which points of a line.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

enum NorthPoleKind : uint8_t { kNoPole = 0, kSpherePole, kLineSide, kPlaneSide };
enum LinePoints { kLineStart = 1, kLineEnd = 2 };

// A NorthPoleKind, or an error. For a qualification it begins the state in which hits are taken.
int NeedNorthPole(const Co& co);
[[nodiscard]] int GetNorthPole();  // where the probe is now
bool OnlyNorthPole();              // no hits are needed
int ActualPointsNeeded();          // of a line; else 0
int GetAutoInstrLINE();            // bits of LinePoints

}  // namespace qt7
