// What the commands put into the request, read from its file by offsets. No program answers here.
#include <cstring>

#include "qt7/cad/contour/exchange.h"
#include "tests/contour/contour_commands.h"

namespace qt7::test {
namespace {

constexpr int word(int index) { return 960 + 4 * index; }

struct Case {
  std::vector<const char*> lines;  // the last one is a request
  std::map<int, std::vector<int32_t>> integers = {};
  std::map<int, std::vector<double>> reals = {};
  std::map<int, std::string> texts = {};
};

class Requests : public ContourCommands {
 protected:
  template <typename Value>
  void expect_values(const std::map<int, std::vector<Value>>& expected) {
    const std::string bytes = tree.read("/temp/CA_MESS");
    ASSERT_EQ(bytes.size(), 1968u);
    for (const auto& [offset, values] : expected) {
      std::vector<Value> found(values.size());
      std::memcpy(found.data(), &bytes[offset], sizeof(Value) * values.size());
      EXPECT_THAT(found, testing::Pointwise(testing::DoubleNear(1e-9), values)) << "at " << offset;
    }
  }

  void expect(const Case& c) {
    SCOPED_TRACE(c.lines.back());
    for (const char* line : c.lines)
      ASSERT_EQ(run(line), line == c.lines.back() ? -320 : 0) << line;
    expect_values(c.integers);
    expect_values(c.reals);
    const std::string bytes = tree.read("/temp/CA_MESS");
    for (const auto& [offset, text] : c.texts) EXPECT_EQ(&bytes[offset], text);
  }
};

TEST_F(Requests, CarryWhatTheCommandsHaveSet) {
  tree.write(kScans + "S.007", "measured last");
  const Case cases[] = {
      {{"CONTOUR/GRAPHIC; S, SCREEN, SPACE, FIT, LINES, NONE"},
       {{0, {12, 0, -9999, -9999, -9999}},
        {word(0), {1, 9, 0, 1, 4, 3, 1, 4, 1, 1}},
        {word(21), {6, 1, 1, 4}},
        {1816, {100, 0, 2}}},
       {{1800, {0.1, -0.1}}, {1840, {245, 175, 2, 2, 241, 171}}, {672, {45, 45, 45}}},
       {{80, "P"}, {96, "S.007"}, {1160, "5.020000"}, {1244, " "}, {1665, "/u/qt7/part"}}},
      {{"CONTOUR/GRID; CARTESIAN, , 1, 2", "CONTOUR/LIMITS; ON, 1, 2, 3, 4",
        "CONTOUR/GRAPHIC; S, PLOTTER3, ZX_PLANE, SCALE, BOTH, GRID"},
       {{word(7), {3, 1, 2}}, {word(15), {3}}, {word(21), {3, 2}}, {word(26), {2}}},
       {{560, {2, 0, 1, 3, 4, 0, 0, 1, 2}}, {1840, {200, 220, 0, 0, 200, 220}}}},
      {{"CONTOUR/GRID; CARTESIAN, , 1, 2", "CONTOUR/LIMITS; ON, 1, 2, 3, 4",
        "CONTOUR/GRAPHIC; S, SCREEN, WORK_PLANE, FIT, NONE, GRID"},
       {{word(9), {1}}, {word(21), {6}}, {word(24), {1, 1, 1}}},
       {{560, {0, 0, 0, 0}}}},
      {{"CONTOUR/GRID; POLAR, POLAR, , , 0", "CONTOUR/SETUP; CENTRE, , , , NOT_BEYOND, , ON, 0.5",
        "CONTOUR/GRAPHIC_COMP; S, T, SCREEN, XY_PLANE, FIT, NONE, POINTS, LENGTH, 7, BAND, GRID"},
       {{0, {22}}, {word(4), {2, 2}}, {word(16), {4, 2, 4, 1, 1, 4}}, {word(42), {2, 1, 2}}},
       {{632, {0.5, 7}}, {688, {15}}, {712, {100}}},
       {{112, "S.NOM"}, {128, "T.000"}}},
      {{"CONTOUR/RANGE; RANGE, 5, 10", "CONTOUR/RANGE; RANGE, , 3",
        "CONTOUR/SETUP; , , , , NOMINAL, OFF",
        "CONTOUR/NUM_COMP; S, S, SCREEN, YZ_PLANE, ALL, EXTREMES, GOOD"},
       {{0, {21, 0, 5, 7}}, {word(12), {4, 1, 3}}, {word(18), {6}}, {word(30), {2}}, {1760, {25}}}},
      {{"F = CONTOUR/BESTFIT; S, S, R, MOVE, VALUES, 1, 2, 3"},
       {{0, {41}}, {word(27), {2, 1, 2}}},
       {{648, {1, 2, 3}}},
       {{144, "R.FIT"}}},
      {{"CONTOUR/MOVE; S, R, REPEAT, 1, 2, 3, 4"},
       {{0, {42}}, {16, {4}}, {word(31), {2, 1}}},
       {{720, {-9999, -9999, -9999, 1, 2, 3}}},
       {{160, "R.MOV"}}},
      {{"CONTOUR/ROTATE; S, R, 10, 20, 30, POINT, 1, 2, 3"},
       {{word(31), {3, 2}}, {word(43), {1}}},
       {{768, {10, 20, 30, 1, 2, 3}}}},
      {{"CONTOUR/MIRROR; S, R.X, YZ_PLANE"}, {{word(33), {3}}}, {{816, {1, 0, 0}}}, {{160, "R.X"}}},
      {{"CONTOUR/SCALE; S, R, 1, 2, 3"}, {{0, {45}}}, {{864, {1, 2, 3}}}},
      {{"CONTOUR/OFFSET; S, R, 0.5"}, {{0, {46}}}, {{888, {0.5}}}},
      {{"CONTOUR/MEAN; S, T, R"}, {{0, {49}}}, {}, {{112, "S.007"}, {160, "R.MEA"}}},
      {{"CONTOUR/ORDER; S, R, REVERSE"}, {{0, {48}}}},
      {{"CONTOUR/AXES; S, R, -Y, Z, +X"}, {{0, {44}}, {word(34), {2, 2, 3, 1, 1, 1}}}}};
  for (const Case& c : cases) {
    contour::Initialize_com_mat();
    expect(c);
  }
  cv()->inch = 1;
  expect({{"CONTOUR/GRAPHIC; S, SCREEN, SPACE, FIT, LINES, NONE"},
          {{1752, {1}}},
          {{1800, {0.005}}, {1840, {245 / 25.4, 175 / 25.4, 2 / 25.4}}}});
}

TEST_F(Requests, AreNotSentWithFaultyArguments) {
  const std::tuple<const char*, int, int> cases[] = {
      {"CONTOUR/RANGE; RANGE, 5", -330, 3},
      {"CONTOUR/AREA; AREA, , 1, 2, 3", -330, 2},
      {"CONTOUR/GRID; NONE, POLAR", -330, 5},
      {"CONTOUR/GRID; CARTESIAN, POLAR, 1, , 5", -330, 4},
      {"CONTOUR/MOVE; S, R, ONCE, 1, , 3", -48, 5},
      {"CONTOUR/MOVE; S, R, REPEAT, 1, 2, 3", -330, 7},
      {"CONTOUR/ROTATE; S, R, 1, 2, 3, POINT, 1", -330, 8},
      {"CONTOUR/ORDER; S, R", -5, 3},
      {"CONTOUR/AXES; S, R, X, -Q, Z", -5, 4},
      {"CONTOUR/MIRROR; S, MUCHTOOLONG, XY_PLANE", -210, 2},
      {"CONTOUR/GRAPHIC; S, OPEN_PLOT, SPACE, FIT, LINES, NONE", -160, 2},
      {"CONTOUR/GRAPHIC; S, NOWHERE, SPACE, FIT, LINES, NONE", -5, 2},
      {"CONTOUR/HEADER; MISSING", -90, 1}};
  for (const auto& [line, error, argument] : cases) {
    EXPECT_EQ(run(line), error) << line;
    EXPECT_EQ(argument_with(error), argument) << line;
  }
  EXPECT_FALSE(tree.exists("/temp/CA_MESS"));
}

TEST_F(Requests, HaveTheValuesOfTheHeader) {
  only<EscapedDisplay>().header =
      "Part: ABC\r\nno colon\nEmpty:\nLong: 12345678901234567890\nMore: x\n";
  files().FD[kStatisticsFile].PageLength = 60;
  expect({{"CONTOUR/HEADER; CONTOUR", "CONTOUR/OFFSET; S, R"},
          {},
          {},
          {{1181, "ABC"}, {1202, " "}, {1223, ""}, {1244, "123456789012345678"}}});
}

TEST(ContourErrors, FallIntoGroups) {
  const std::pair<int, int> cases[] = {{8, -322},   {9, -323},  {20, -329},  {216, -324},
                                       {218, -325}, {40, -326}, {223, -327}, {203, -329},
                                       {215, -328}, {98, -394}, {-1, -329}};
  for (const auto& [number, code] : cases) EXPECT_EQ(contour::ReMapErrorNumber(number), code);
}

}  // namespace
}  // namespace qt7::test
