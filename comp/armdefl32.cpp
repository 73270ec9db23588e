// The older build of the arm library.
#include "comp/arm_library.h"
#include "comp/armdefl.h"

namespace {

qt7::comp::ArmLibrary library(
    {.size = 2504, .tables = 56, .constant = 40, .step = 48, .exact_file_size = false}, "Mode%d");

}  // namespace

int InitCompens(const char* file, int arm) {
  library.open_trace("w+");
  return library.load(file, arm);
}

int SetCompensMode(int mode) { return library.set_mode(mode); }

void COMPENSA(int type, const double* extension, double* point) {
  library.correct(type, extension, point);
}

int DoneCompens() { return 1; }
