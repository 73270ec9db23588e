// Makes the binary databases of the part-program language from the tables in this folder:
//   build_vocabulary DATA ROOT
// writes ROOT/u/qt7/..., or names each row that breaks a rule and ends with 1.
#include <cstdio>

#include "tools/vocabulary/databases.h"
#include "tools/vocabulary/fits.h"
#include "tools/vocabulary/option_help.h"

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fputs("Usage: build_vocabulary DATA ROOT\n", stderr);
    return 2;
  }
  qt7::vocabulary::Problems problems;
  const std::filesystem::path data = argv[1], root = argv[2];
  qt7::vocabulary::write_databases(data, root, problems);
  qt7::vocabulary::write_bytes(root / "u/qt7/def_data/tolerance/ISO.ISO",
                               qt7::vocabulary::fit_table(data / "fits.txt", problems), problems);
  if (problems.none())
    qt7::vocabulary::write_option_help(qt7::vocabulary::read_vocabulary(data, problems),
                                       data / "help/english", root / "u/qt7/def_data/help/english",
                                       problems);
  for (const auto& line : problems.lines()) std::fprintf(stderr, "%s\n", line.c_str());
  return problems.none() ? 0 : 1;
}
