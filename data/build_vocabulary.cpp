// Makes the binary databases of the part-program language from the tables in this folder:
//   build_vocabulary DATA ROOT
// writes ROOT/u/qt7/..., or names each row that breaks a rule and ends with 1.
#include <cstdio>

#include "data/tool/databases.h"

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fputs("Usage: build_vocabulary DATA ROOT\n", stderr);
    return 2;
  }
  qt7::vocabulary::Problems problems;
  qt7::vocabulary::write_databases(argv[1], argv[2], problems);
  for (const auto& line : problems.lines()) std::fprintf(stderr, "%s\n", line.c_str());
  return problems.none() ? 0 : 1;
}
