// The newer build of the arm library. It goes back to the directory of its first call.
#include <filesystem>
#include <fstream>

#include "comp/arm_library.h"
#include "comp/armdefl.h"

namespace {

qt7::comp::ArmLibrary library(
    {.size = 2512, .tables = 40, .constant = 2488, .step = 2496, .exact_file_size = true},
    " Tipo macchina (Mode): %d");
int calls = 0;
std::filesystem::path first_directory;

}  // namespace

int InitCompens(const char* file, int arm) {
  std::error_code no_directory;
  if (++calls == 1)
    first_directory = std::filesystem::current_path(no_directory);
  else
    std::filesystem::current_path(first_directory, no_directory);
  if (no_directory) return -1;  // the files of another directory would be another machine's
  library.open_trace("a");
  library.trace("InitCompens call number %d", calls);
  return library.load(file, arm);
}

int SetCompensMode(int mode) { return library.set_mode(mode); }

void COMPENSA(int type, const double* extension, double* point) {
  library.correct(type, extension, point);
}

int DoneCompens() {
  std::ofstream("DoneComp.log") << "DoneCompens\n";
  library.close_trace();
  return 1;
}
