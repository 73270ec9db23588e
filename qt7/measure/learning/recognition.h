// Which kind of feature do the hits belong to? All seven kinds are fitted and ranked; the operator
// chooses one, and DONE/ then completes the feature as that kind.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

struct RecognisedKind {
  int32_t code;      // of the command that measures it
  std::string axes;  // to print; the operator's changes stay for later recognitions
  int result = 0;    // of its fit
  double spread = 0;
  double turned = 0;        // of a surface's normals from the pushes, radians
  bool fits = false;        // as well as could be expected, next to the others
  FeatureRec feature = {};  // named as a new feature of its kind
};

// Fits the open feature's hits and keeps them in the file "afr". valid: how many rows, from the
// first on, have a fit.
[[nodiscard]] int AFR_CalculateResults(int& valid);
RecognisedKind& AFR_row(int rank);
int32_t AFR_GetOptId(int rank);                 // the row becomes the choice
void AFR_SetFileDesc(std::string_view device);  // of the report behind the feature; empty: none

int SORTAFR(const RecognisedKind& left, const RecognisedKind& right);  // below 0: left first

int N_38112(Co& co, int done);  // GEOM/AFR

}  // namespace qt7
