// Commands of a part program, from its text to the end of the run.
#include "bench/timed.h"
#include "qt7/run_program/program_runner.h"
#include "tests/support/vocabulary.h"

int main() {
  using namespace qt7;
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  tree.write("/u/tmp/counting.txt", "N = 0\nLOOP/START; 50000\nN = N + 1\nLOOP/END;\n");
  ProgramError error;
  bench::timed("100,000 commands of a loop", 1,
               [&] { error = run_program(tree("/u/tmp/counting.txt"), {}); });
  return error.code ? 1 : 0;
}
