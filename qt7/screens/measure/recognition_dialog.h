// The kinds of feature that fit the hits, side by side: the operator says which one it was, and
// what shall follow it.
#pragma once

namespace qt7 {

struct RecognitionChoice {
  int rank = 0;  // its row has the name and the axes
  bool shows_results = false, repeats = false;
};

// valid: how many kinds fit, one at least. kErrAborted: the feature is being given up or begun
// again.
[[nodiscard]] int AFRManage(int valid, RecognitionChoice& choice);

}  // namespace qt7
