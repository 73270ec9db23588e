// How the handlers of PLOT and FORMPLOT read their arguments. Slots count from 0.
#pragma once
#include <string>

#include "qt7/store/records.h"

namespace qt7::plot {

inline double real(const Co& co, int slot) { return co.ar[slot].u.d; }
inline int integer_or(const Co& co, int slot, int otherwise) {
  return given(co, slot) ? co.ar[slot].u.i : otherwise;
}

// The path of the file of a kind that an argument names.
[[nodiscard]] int file_argument(Co& co, int slot, int kind, bool must_exist, std::string& path);

// The device that an argument names: `first` plus the place of its word. Older words are the window
// (0) and five plotters. Negative: an error.
[[nodiscard]] int device_argument(Co& co, int slot, int first);

}  // namespace qt7::plot
