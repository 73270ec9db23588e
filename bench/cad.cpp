// A large CAD model is read, written and drawn, and the cursor moves over a thousand candidates.
#include "bench/timed.h"
#include "qt7/foundation/text/format_text.h"
#include "tests/cad/model_fixture.h"
#include "tests/cad/wiring.cpp"

namespace qt7::test {

TEST_F(ModelTest, Speed) {
  std::string model =
      "LT = CADTABLE/LINE; SOLID, 1, CROSS, NO, 2\nLA = CADTABLE/LAYER; LT, , RED\n";
  for (int i = 0; i < 10'000; ++i)
    model += format_text(
        "L%d = CAD/LINE2PTS; %s, LA, , , %d.25, %d.5, 0, %d.75, %d.125, 1\n"
        "A%d = CAD/ARCV; %s, LA, , , %d.25, %d.5, 0, 0.8, 0, 0, 1, 30, 120\n",
        i, i % 2 ? "SHOWN" : "HIDDEN", i % 100, i / 100, i % 100, i / 100, i,
        i % 2 ? "HIDDEN" : "SHOWN", i % 100, i / 100);
  bench::timed("20,000 statements read", 1, [&] { EXPECT_EQ(read(model), 0); });
  bench::timed("20,000 statements written", 0.3, [&] { written(); });
  NotedWindow& window = open_window();
  bench::timed("10,000 features fitted and drawn", 0.3, [&] { lines("CADMAN/PAN;"); });
  for (int i = 0; i < 1000; ++i) window.pointer_path.push_back({{0.3 * i, 100}, false});
  window.answer = plot::kPickDone;
  bench::timed("1000 moves over 1000 candidates", 2, [&] { lines("R = CADMAN/PICK; \"?\""); });
}

}  // namespace qt7::test
