// The scan files that were used last, for CONT.INPUT and CONT.OUTPUT. Contour commands set them,
// and so does the end of a scan.
#pragma once
#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct LastScans {
  FixedText<26> Cnt_Lastinp = {"LASTINP"};
  FixedText<26> Cnt_Lastout = {"LASTOUT"};
};
inline LastScans last_scans;

}  // namespace qt7
