// The block screens and blockmover with a program of 50,000 lines.
#include "bench/timed.h"
#include "tests/system/block_sitting.h"

namespace qt7::test {
namespace {

using bench::timed;

std::string program_of(int lines) {
  std::string text;
  for (int i = 0; i < lines; i += 5)
    text += "! bore\nC" + std::to_string(i) +
            " = GEOM/CIRCLE;\nMEASURE/; 12.5, X+1, 3, 0, 0, 1\nDONE/;\nA = 1\n";
  return text;
}

TEST_F(BlockSitting, Editor) {
  append(program_of(50000));
  timed("the block editor opens", 1, [&] { edit_blocks(); });
  timed("a step along the strip", 0.05, [&] { command("bICON3"); });
  timed("a cut", 0.05, [&] { command("bCUT"); });
  timed("a paste", 0.05, [&] { command("bPAST"); });
}

TEST_F(BlockSitting, Blockmover) {
  ASSERT_EQ(sim::store_program("PLATE", program_of(50000) + "NOSUCH/THING;\n"), 0);
  int editor = 0;
  timed("blockmover starts and opens the part", 1, [&] {
    editor = start("blockmover", {"PLATE"});
    await_sight("msgeOK");
  });
  kill(editor, SIGTERM);
}

TEST_F(BlockSitting, View) {
  std::string text = "PROGRAM/PAUSE; \"start\"\nLOOP/START; 20\n";
  for (int i = 0; i < 5000; ++i) text += "V = 2 + 3\n";
  text += "LOOP/END;\n";
  for (const bool with_view : {false, true, false, true}) {
    execute(text);
    await("PauseScreen");
    if (with_view) press_until_seen("xVIEW", "bMOVE"), press("bMOVE");
    std::this_thread::sleep_for(std::chrono::seconds(1));
    timed(with_view ? "20 times 5,000 blocks, with the view" : "20 times 5,000 blocks", 10,
          [&] { press("xpauseOK"), next_state(); });
  }
}

}  // namespace
}  // namespace qt7::test
