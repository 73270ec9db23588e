// Commands of a part program, from its text to the end of the run.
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
}
