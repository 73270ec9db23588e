// Commands of a part program, from its text to the end of the run.
#include <cstdlib>
#include <string>

#include "bench/timed.h"
#include "sim/runners/program_runner.h"
#include "tests/support/vocabulary.h"

namespace {

struct Case {
  const char* what;
  double allowed_s;
  std::string text;
};

}  // namespace

int main() {
  using namespace qt7;
  const Case cases[] = {
      {"100,000 commands of a loop", 1, "N = 0\nLOOP/START; 50000\nN = N + 1\nLOOP/END;\n"},
      {"1 million turns of A = A + 2*(B+4)/1.5", 2,
       "A = 0\nB = 3\nLOOP/START; 1000000\nA = A + 2*(B+4)/1.5\nLOOP/END;\n"},
      {"10,000 points stored, saved and merged by name", 2,
       "LOOP/START; 10000\nP[] = DEFINE/POINT; 1, 0, 0\nLOOP/END;\nFEATURE/SAVE; F\n"
       "FEATURE/MERGE; F, POINT, P*\n"},
      {"10,000 points stored and sorted", 2,
       "LOOP/START; 10000\nP[LOOP.COUNT] = DEFINE/POINT; SIN(LOOP.COUNT), 0, 0\nLOOP/END;\n"
       "S = SORT/NUMERIC; P, ARRAY, NO, , 1, , 1, UP, \"?.X\"\n"},
      {"1000 circles of 8 hits, measured at a desk", 1,
       "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; TIP1, 4\n"
       "LOOP/START; 1000\nHOLE = GEOM/CIRCLE; , INNER, 8, 10, 20, 0, 12\nDONE/;\nLOOP/END;\n"}};
  for (const Case& c : cases) {
    const test::PrivateTree tree;
    test::copy_vocabulary(tree);
    test::copy_settings(tree);
    tree.write("/u/tmp/timed.txt", c.text);
    ProgramError error;
    bench::timed(c.what, c.allowed_s, [&] { error = run_program(tree("/u/tmp/timed.txt"), {}); });
    if (error.code) {
      std::printf("%s:%d: %s\n", error.file.c_str(), error.line, error.message.c_str());
      return 1;
    }
  }
  int status = 0;
  bench::timed("1 million such turns in bash, with whole numbers", 10, [&] {
    status = std::system(
        "bash -c 'A=0; B=3; for ((i = 0; i < 1000000; ++i)); do A=$((A + 2*(B+4)/3)); done'");
  });
  return status != 0;
}
