// Programs give the same results wherever a head alignment is set in them, with the volumetric
// correction on. A part alignment undoes it, so their numbers stay as they are.
#include <gmock/gmock.h>

#include <cmath>
#include <sstream>

#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

constexpr const char* kAskew = R"(ALIGN/MOVE; 200, 100, 50
ALIGN/ROTATE; 40, Z_AXIS
ALIGN/ROTATE; 65, X_AXIS
MERGE/SET_ALIGNMENT;
ALIGN/ROTATE; -65, X_AXIS
ALIGN/ROTATE; -40, Z_AXIS
ALIGN/MOVE; -200, -100, -50
)";

// Whole numbers are counts, or ids of processes, also at the end of a sentence.
std::vector<double> numbers_in(const std::string& text) {
  std::vector<double> numbers;
  std::istringstream words(text);
  for (std::string word; words >> word;)
    if (double number; word.substr(0, word.size() - 1).find('.') != word.npos &&
                       std::istringstream(word) >> number)
      numbers.push_back(number);
  return numbers;
}

class UnderAHeadAlignment : public RunningMachine, public testing::WithParamInterface<bool> {
 protected:
  UnderAHeadAlignment() : RunningMachine(GetParam()) {
    constexpr double kTypeWithTable = 132;
    std::vector<double> table = {kTypeWithTable, 2, 2, -1000, -1000, -1000, 0, 2000, 2000, 2000, 7};
    table.resize(table.size() + 4);  // its number and offset
    for (int i = 0; i < 100; ++i) table.push_back(1e-4 * std::sin(i));
    tree.write("/u/qt7/sys_data/files/comp.bin",
               {reinterpret_cast<char*>(table.data()), table.size() * sizeof(double)});
    std::filesystem::create_directory(tree("/temp/p"));
  }

  void copy_example(const std::string& name) {
    output_of("cd " + source_path("examples") + "; for f in " + name + ".*; do cp -r $f " +
              tree("/temp/p/p").string() + ".${f##*.}; done");
  }

  // It is set once before each of these lines.
  void expect_the_same(std::initializer_list<const char*> lines, const char* result) {
    const std::string program = tree.read("/temp/p/p.txt"), plain = outcome(program);
    ASSERT_THAT(plain, testing::AllOf(testing::HasSubstr(result), testing::EndsWith("status 0\n")));
    constexpr double kLastDigit = 0.0011;
    for (const char* line : lines) {
      const std::string askew = outcome(std::string(program).insert(program.find(line), kAskew));
      EXPECT_THAT(numbers_in(askew),
                  testing::Pointwise(testing::DoubleNear(kLastDigit), numbers_in(plain)))
          << line << ": " << askew;
      EXPECT_THAT(askew, testing::EndsWith("status 0\n")) << line;
    }
  }

  std::string runner = source_path("sim/runners/at_machine.sh") + ' ' + built_program("");

 private:
  std::string outcome(const std::string& program) {
    tree.write("/temp/p/p.txt", program);
    return output_of("cd " + tree("/temp/p").string() + "; env -u DISPLAY timeout 100 " + runner +
                     runner_option + "p.txt < /dev/null 2>&1; echo status $?");
  }
};

TEST_P(UnderAHeadAlignment, HitsByHand) {
  install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
  install("msgserver", "/u/qt7/xeq/msgserver");
  runner = built_program("run_in_window");
  copy_example("by_hand");
  expect_the_same({"TOP = "}, "bore 25.0");
}

TEST_P(UnderAHeadAlignment, Scans) {
  copy_example("scan_cam");
  expect_the_same({"FROM = "}, "base circle at");
}

TEST_P(UnderAHeadAlignment, SheetMetalIsTouchedWithTheShaft) {
  tree.write("/temp/p/p.part",
             "sheet 0 0 -1  100 60 0\ncut cylinder 30 30 0  0 0 -1  6 1\nprobe 4\nshaft 1.5 50\n");
  tree.write("/temp/p/p.txt", R"(MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER
QUALIFY/DIAMETER; BALL, 4
SHEET_METAL/SHAFT; , 0, 0, 1, 1.5, 9
SETUP/DEFAULT; NO
MOVE/PROBE; 30, 30, 20
HOLE = SHEET_METAL/HOLE; , NO, 4, 30, 30, 0, 0, 0, 1, 12
DONE/;
FILE/WRITE; SCREEN, "hole %.2f at %.2f %.2f\n", HOLE.D, HOLE.X, HOLE.Y
)");
  expect_the_same({"SHEET_METAL/SHAFT", "SETUP/DEFAULT"}, "hole 12.00");
}

TEST_P(UnderAHeadAlignment, TheTableTurnsAboutItsOwnAxis) {
  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(own ? kOwnServo : kVarel), 0);
  settings.conf[setting::kRotaryTable].set(1);
  ASSERT_EQ(settings.WriteSysConfigFile(own ? kOwnServo : kVarel), 1);
  tree.write("/temp/p/p.part",
             "cylinder 60 0 0  0 0 1  5 40\nplace 200 300 0\ntable 200 300 0\nprobe 4\n");
  tree.write("/temp/p/p.txt", R"(MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER
QUALIFY/DIAMETER; BALL, 4
AXIS = DEFINE/LINE; 200, 300, 0, 0, 0, 1
QUALIFY/TABLE; AXIS, AXIS
SETUP/COMPENSATE; , , ON
MOVE/PROBE; 200, 300, 100
MOVE/TABLE; SHORTEST, 90
MOVE/PROBE; 260, 300, 60
PIN = GEOM/CIRCLE; XY_PLANE, OUTER, 4, 260, 300, 35, 10
DONE/;
FILE/WRITE; SCREEN, "pin %.2f at %.3f %.3f\n", PIN.D, PIN.X, PIN.Y
)");
  expect_the_same({"AXIS = ", "SETUP/COMPENSATE", "MOVE/PROBE; 260"}, "pin 10.00");
}

INSTANTIATE_TEST_SUITE_P(BothControllers, UnderAHeadAlignment, testing::Bool());

}  // namespace
}  // namespace qt7::test
