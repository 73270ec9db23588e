// The two values by which the older build of contourconv differs.
#include "qt7/foundation/build_traits.h"
#include "qt7/foundation/language/text_db.h"
#include "tests/interpreter/running_program.h"

namespace qt7::test {
namespace {

using OlderBuild = RunningProgram;

TEST_F(OlderBuild, ItsValuesReachProgramHeadsAndTexts) {
  tree.write("/u/qt7/database/etexts.data", std::string("\1\0\0\0Word\r\n", 10));
  const auto what_differs = [](int level) {
    LookUp entry;
    SubLevel = level;
    const std::string name = "L" + std::to_string(level);
    EXPECT_EQ(MakeStdAloneRTL(level, kFourFiles, "/u/tmp/", name, name, "w+", entry), 0);
    const int version = current_program().head.software_version;
    EXPECT_EQ(DeleteAllRTL(), 0);
    SubLevel = 0;
    TextDb texts;
    std::string text;
    EXPECT_EQ(OpenTextDb(texts, "_texts.data"), 0);
    EXPECT_EQ(GetTextDb(texts, 1, text), 0);
    return std::to_string(version) + " " + text;
  };
  EXPECT_EQ(what_differs(1), "5020 Word");
  build_traits = {.software_version = 5021, .keeps_carriage_return = true};
  EXPECT_EQ(what_differs(2), "5021 Word\r");
  build_traits = {};
}

}  // namespace
}  // namespace qt7::test
