// A program's text is compiled into its stored form.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// Fills the current level's set, opened "w+" by the caller, from the text file, and closes it. A
// failed build leaves no files of the set. With make_library the set becomes a one-program library.
int BuildRand(std::string_view name, std::string_view text_path, int32_t type, bool make_library);

// Where the compiler stopped: line 0 when it was no single line.
struct CompilerPlace {
  int BuildRandLineNo = 0;
  std::string BuildRandNextCmd;
};
CompilerPlace& compiler_place();

// Values of a scan command's numbers and switches, so that they needn't be found at each run.
bool FillCo(Co& co);

}  // namespace qt7
