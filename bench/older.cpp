// Commands of the older language against their twins: they may take 1.5 times as long.
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <string>

#include "sim/runners/program_runner.h"
#include "tests/support/vocabulary.h"

namespace {

// Processor time of the best of some runs, since other work disturbs a ratio most.
double seconds(const qt7::test::PrivateTree& tree, const std::string& lines, int turns) {
  tree.write("/u/tmp/timed.txt",
             "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; TIP1, 4\nA = 1\n"
             "NOMINAL/AFFIX; BEFORE, N\nNH = NOMINAL/CIRCLE; 1, 2, 3, 0, 0, 1, 6\nLOOP/START; " +
                 std::to_string(turns) + '\n' + lines + "\nEND = LOOP/END;\n");
  double best = 1e9;
  for (int run = 0; run < 5; ++run) {
    const std::clock_t start = std::clock();
    const qt7::ProgramError error = qt7::run_program(tree("/u/tmp/timed.txt"), {});
    if (error.code) {
      std::printf("%s: %s\n", error.line_text.c_str(), error.message.c_str());
      std::exit(1);
    }
    best = std::min(best, static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return best;
}

}  // namespace

int main() {
  const struct {
    const char *older, *native;
    int turns;
  } cases[] = {{"B = CALCULATE/ADD; A, 2", "B = A + 2", 50000},
               {"WHEN/GT; A, 2, END", "BRANCH/TEST; A, GT, 2, END", 50000},
               {"TOLRANGE/X; 0.1, -0.1", "REPORT/NOMINAL; X, , 0.1, -0.1", 50000},
               {"P = THEORETICAL/POINT; 1, 2, 3", "P = DEFINE/POINT; 1, 2, 3", 20000},
               {"H = METAL/HOLE; 4, 1, 2, 3, 12, 0, 0, 1\nDONE/;",
                "H = SHEET_METAL/HOLE; , NO, 4, 1, 2, 3, 0, 0, 1, 12\nDONE/;", 3000},
               {"H = METAL/PLAINHOLE; 4\nDONE/;",
                "H = SHEET_METAL/HOLE; , NO, 4, 1, 2, 3, 0, 0, 1, 12\nDONE/;", 3000}};
  const qt7::test::PrivateTree tree;
  qt7::test::copy_vocabulary(tree);
  qt7::test::copy_settings(tree);
  for (const auto& c : cases) {
    const double idle = seconds(tree, "", c.turns);
    const double older = seconds(tree, c.older, c.turns) - idle;
    const double native = seconds(tree, c.native, c.turns) - idle;
    const std::string line = c.older;
    std::printf("%-42s %6.2f us, %.2f times its twin\n", line.substr(0, line.find('\n')).c_str(),
                older / c.turns * 1e6, older / native);
  }
}
