// Empty arguments are filled from hits on features whose truth is known. The tip has 4 mm.
#include <gmock/gmock.h>

#include <regex>

#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/measure/learning/announced_moves.h"
#include "qt7/measure/learning/fill_arguments.h"
#include "qt7/measure/learning/fill_sheet.h"
#include "qt7/measure/learning/fill_values.h"
#include "qt7/measure/learning/north_pole.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/set_points.h"
#include "tests/measure/simulated_machine.h"

namespace qt7 {
namespace {

struct Touch {
  Vec3 surface, direction;
};
using Touches = std::vector<Touch>;

Touches operator+(Touches first, const Touches& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

// Three around the upright axis through 30, 40. slope: of the wall, outwards going down.
Touches ring(double z, double radius, bool outside, double slope = 0) {
  Touches touches;
  for (const Vec3& out : {Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(-0.6, -0.8, 0)}) {
    Vec3 normal = out + Vec3(0, 0, slope);
    normalise(normal);
    touches.push_back({Vec3(30, 40, z) + radius * out, outside ? -normal : normal});
  }
  return touches;
}

const Vec3 kDown(0, 0, -1), kUp(0, 0, 1);
const Touches kSheet = {{{0, 0, 7}, kDown}, {{60, 0, 7}, kDown}, {{0, 60, 7}, kDown}};
// Along X, 30 long and 10 wide.
const Touches kSlot = {{{25, 45, 5}, {0, 1, 0}},
                       {{35, 45, 5}, {0, 1, 0}},
                       {{30, 35, 5}, {0, -1, 0}},
                       {{45, 40, 5}, {1, 0, 0}},
                       {{15, 40, 5}, {-1, 0, 0}}};

class LearnedArguments : public test::SimulatedMachine {
 protected:
  LearnedArguments() { sm_init(); }

  void parse(std::string line) {
    co = {};
    EXPECT_EQ(BuildStruct(line, co), 0);
  }
  // The arguments afterwards, or the error.
  std::string fill(const std::string& line, const Touches& touches, const Vec3& pole = {}) {
    parse(line);
    EXPECT_EQ(CheckArguments(co, 0), kErrArgumentEmpty);
    XdvName = 0;
    position = pole;
    EXPECT_GE(CheckForSample(co, false), 0);
    EXPECT_EQ(NeedNorthPole(co) != kNoPole, length(pole) > 0);
    EXPECT_EQ(GetNorthPole(), length(pole) > 0 ? 0 : kErrBadRequest);
    EXPECT_EQ(OnlyNorthPole(), touches.empty());
    ResetPB();
    for (const Touch& touch : touches) {
      SetPoint hit;
      (touch.surface - 2 * touch.direction).copy_to(hit.xyz);
      touch.direction.copy_to(hit.ijk);
      hit.tip_address = cv()->tip.data.rbyteoffset;
      EXPECT_EQ(PutPoint(hit), 0);
    }
    PointsRequested = static_cast<int>(touches.size());
    const double nowhere[9] = {};
    const int error = BuildAutoCo(co, nowhere);
    return error ? std::to_string(error) : arguments();
  }
  std::string arguments() const {
    std::string text;
    for (int i = 0; i < co.num_args_act; ++i) text += (i ? "," : "") + co.ar[i].arg.str();
    return std::regex_replace(text, std::regex(R"((\.0+|(\.\d*[1-9])0+)\b)"), "$2");
  }
};

TEST_F(LearnedArguments, EachKindOfFeature) {
  const struct {
    const char* line;
    Touches touches;
    const char* filled;
    Vec3 pole = {};
  } cases[] = {
      {"C = GEOM/CIRCLE; , INNER, 4, , , , 25", ring(-5, 12.51, false), ",INNER,4,30,40,-5,25"},
      {"C = GEOM/CIRCLE; , OUTER, 4, 31, , , 0", ring(5, 12.51, true), ",OUTER,4,31,40,5,25.02"},
      {"C = GEOM/CIRCLE; , INNER_ARC, 4", ring(5, 12, true), "-348"},
      {"C = GEOM/CIRCLE; , OUTER, 4", ring(5, 12, false), "-347"},
      {"C = GEOM/CYLINDER; INNER, 8", ring(-3, 10, false) + ring(-23, 10, false),
       "INNER,8,30,40,-3,20,30,40,-23"},
      // The ball stands 1.2 above where it touches, and the cone is narrower there.
      {"C = GEOM/CONE; OUTER, 8", ring(0, 25, true, 0.75) + ring(20, 10, true, 0.75),
       "OUTER,8,30,40,1.2,48.2,30,40,21.2,18.2"},
      {"S = GEOM/SPHERE; OUTER, 2, 4",
       ring(0, 10, true) + Touches{{{30, 40, 10}, kDown}},
       "OUTER,2,4,30,40,0,20,0,0,1",
       {30, 40, 50}},
      {"P = GEOM/PLANE; 9, 9, ??",
       {{{0, 0, 3}, kUp},
        {{20, 0, 3}, kUp},
        {{20, 10, 3}, kUp},
        {{0, 10, 3}, kUp},
        {{5, 5, 3}, kUp}},
       "9,9,-Z,0,0,3,20,0,3,20,10,3,0,10,3"},
      {"L = GEOM/2D_LINE; , 5, 0, 0, -2, , , , 50, 0, -2",
       {},
       ",5,0,0,-2,0,1,0,50,0,-2",
       {20, -9, 30}},
      {"L = GEOM/3D_LINE; , 5, 0, 0, 0, 0, 0, -1", {{{40, 3, 1}, kDown}}, ",5,0,0,0,0,0,-1,40,3,1"},
      {"S = GEOM/SLOT; , , , 5, 1, 0, 0", kSlot, ",30,40,5,1,0,0,10,30"},
      {"M = SHEET_METAL/SURFACE;", {{{1, 2, 7}, kDown}}, ",,,1,2,7,0,0,1"},
      {"M = SHEET_METAL/EDGE; XY_PLANE", {{{9, 2, -1}, {-1, 0, 0}}}, "XY_PLANE,,,9,2,0,1,0,0"},
      {"M = SHEET_METAL/HOLE; , NO, 4", kSheet + ring(6, 5, false), ",NO,4,30,40,7,0,0,1,10"},
      {"M = SHEET_METAL/STUD; , NO, 6, , , , , , , , 9",
       kSheet + ring(10, 5, true) + ring(20, 5, true), ",NO,6,30,40,7,0,0,1,10,9"},
      {"M = SHEET_METAL/SLOT; , NO, 5_POINTS, , , , , , , , 1, 0, 0", kSheet + kSlot,
       ",NO,5_POINTS,,30,40,7,0,0,1,1,0,0,10,30"},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.line);
    EXPECT_EQ(fill(row.line, row.touches, row.pole), row.filled);
  }
}

// No hand touches three times at one height, so a huge upright circle passes these, too.
Touches by_hand(Touches touches) {
  for (std::size_t i = 0; i < touches.size(); ++i) {
    Touch& touch = touches[i];
    touch.surface[2] += i % 2 ? 0.8 : -0.7;
    touch.direction = touch.direction + Vec3(0, 0, i % 2 ? 0.1 : -0.05);
    normalise(touch.direction);
  }
  return touches;
}

TEST_F(LearnedArguments, APlaneAcrossThePushesGivesWayToTheOneAlongThem) {
  const Vec3 front(0, -1, 0), gently(std::sin(0.09), 0, std::cos(0.09));
  Touches slanted;
  for (const Vec3& out : {Vec3(1, 0, 1), Vec3(0, 1, 0), Vec3(-1, 0, -1)})
    slanted.push_back({Vec3(30, 40, 0) + 5 / length(out) * out, 1 / length(out) * out});
  const struct {
    const char* line;
    Touches touches;
    Vec3 work_plane;
    const char* filled;
    Vec3 pole = {};
  } cases[] = {
      {"C = GEOM/CIRCLE; , INNER, 4", by_hand(ring(-5, 12, false)), front,
       "^XY_PLANE,INNER,4,(29.9|30.0)[0-9]*,(39.9|40.0)[0-9]*,-5.[0-9]*,2[34]"},
      {"C = GEOM/CIRCLE; , INNER, 4", by_hand(ring(-5, 12, false)), gently, "^,INNER,4,"},
      {"C = GEOM/CIRCLE; , INNER, 4", slanted, front, "^-378$"},
      {"S = GEOM/SLOT; , , , 5, 1, 0, 0", kSlot, front, "^XY_PLANE,30,40,5,1,0,0,10,30$"},
      {"L = GEOM/2D_LINE; , 5",
       {{{0, 0, -2}, {0, 1, 0}}, {{50, 0, -2}, {0, 1, 0}}},
       front,
       "^XY_PLANE,5,0,0,-2,0,1,0,50,0,-2$",
       {20, -9, 30}},
      {"L = GEOM/2D_LINE; , 5",
       {{{0, 0, -2}, {0, 1, 0}}, {{0, 0, -30}, {0, 1, 0}}},
       front,
       "^YZ_PLANE,5,0,0,-2,0,1,0,0,0,-30$",
       {9, -9, -20}},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.line);
    Misc.refpl = StandList[2];
    Misc.refpl.name = "FACE";
    row.work_plane.copy_to(Misc.refpl.ijk);
    EXPECT_THAT(fill(row.line, row.touches, row.pole), testing::ContainsRegex(row.filled));
  }
}

TEST_F(LearnedArguments, WhatWasTouchedOnOneSideIsMeasuredAllRoundOnlyWhenTheOperatorSaysSo) {
  const auto corner = [](std::vector<double> degrees, double z) {
    Touches touches;
    for (double angle : degrees) {
      const Vec3 out(std::cos(angle * CCDEGTORAD), std::sin(angle * CCDEGTORAD), 0);
      touches.push_back({Vec3(30, 40, z) + 12 * out, -out});
    }
    return touches;
  };
  Touches dome = {{{30, 40, 10}, kDown}};
  for (const Vec3& out : {Vec3(0.8, 0, 0.6), Vec3(0, 0.8, 0.6), Vec3(-0.8, 0, 0.6)})
    dome.push_back({Vec3(30, 40, 0) + 10 * out, -out});
  const std::string round = "C = GEOM/CIRCLE; , OUTER, 4", ball = "S = GEOM/SPHERE; OUTER, 2, 4";
  const struct {
    std::string line;
    Touches touches;
    std::string all_round, kept_to;
    Vec3 pole = {};
  } cases[] = {
      {round, corner({10, 50, 80}, 0), ",OUTER,4,30,40,0,24", ",10,80"},
      {round, corner({30, 320, 0}, 0), ",OUTER,4,30,40,0,24", ",320,30"},
      {round, corner({5, 90, 175}, 0), ",OUTER,4,30,40,0,24",
       ""},  // a whole boss, from three sides
      {round + ", , , , , 0, 90", corner({10, 50, 80}, 0), ",OUTER,4,30,40,0,24,0,90", ""},
      // Its second centre lies below.
      {"C = GEOM/CYLINDER; OUTER, 8", corner({10, 50, 80}, 0) + corner({10, 50, 80}, -20),
       "OUTER,8,30,40,0,24,30,40,-20", ",10,80"},
      {ball, dome, "OUTER,2,4,30,40,0,20,0,0,1", ",0,53", {30, 40, 50}},
  };
  for (const auto& row : cases)
    for (const bool only_there : {false, true}) {
      SCOPED_TRACE(row.line);
      int questions = 0;
      fakes().MsgeConfirm = [&](auto, auto) { return ++questions, only_there; };
      EXPECT_EQ(fill(row.line, row.touches, row.pole),
                row.all_round + (only_there ? row.kept_to : ""));
      EXPECT_EQ(questions, row.kept_to.empty() ? 0 : 1);
    }
}

TEST_F(LearnedArguments, WhileLearningTheTouchesSayWhetherItIsABoreOrABoss) {
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(fill("C = GEOM/CIRCLE; , OUTER, 4", ring(5, 12, false)), ",INNER,4,30,40,5,24");
  EXPECT_EQ(fill("C = GEOM/CIRCLE; , INNER_ARC, 4", ring(5, 12, true)), ",OUTER,4,30,40,5,24");
  EXPECT_EQ(fill("C = GEOM/CIRCLE; , INNER_ARC, 4", ring(5, 12, false)), ",INNER_ARC,4,30,40,5,24");
}

TEST_F(LearnedArguments, TheQuestionBeforeTheMovesSaysWhatIsMeasured) {
  for (const auto& [line, moves] : {
           std::pair("C = GEOM/CIRCLE; , INNER, 4, 30, 40, -5, 25",
                     "CIRCLE INNER, D 25, at 30, 40, -5 in XY_PLANE: 4 points"),
           {"C = GEOM/CIRCLE; YZ_PLANE, OUTER, 4, 30, 40, -5, 25, 10, 80",
            "CIRCLE OUTER, D 25, at 30, 40, -5 in YZ_PLANE: 4 points, from angle 10 to 80"},
           {"P = GEOM/PLANE; 10, 15, +Z, 0, 0, 3, 20, 0, 3, 20, 30, 3, 0, 30, 3",
            "PLANE, at 0, 0, 3 to 20, 30, 3: 9 points in 3 rows across the face"},
           {"C = GEOM/CONE; INNER, 8, 30, 40, 0, 25, 30, 40, -9, 20",
            "CONE INNER, D 25 / 20, at 30, 40, 0 to 30, 40, -9: 8 points"},
           {"S = GEOM/SPHERE; OUTER, 2, 4, 30, 40, 0, 20, 0, 0, 1",
            "SPHERE OUTER, D 20, at 30, 40, 0: 9 points"},
           {"S = GEOM/SLOT; , 30, 40, 5, 1, 0, 0, 10, 30",
            "SLOT, 10 x 30, at 30, 40, 5 in XY_PLANE: 5 points"},
           {"L = GEOM/2D_LINE; , 10, 0, 0, 0, 0, 1, 0, 50, 0, 0",
            "2D_LINE, at 0, 0, 0 to 50, 0, 0 in XY_PLANE: 6 points"},
       }) {
    parse(line);
    (void)CheckArguments(co, 0);
    EXPECT_EQ(announced_moves(co), moves);
  }
}

TEST_F(LearnedArguments, AreInPartCoordinatesAndTheOperatorsUnit) {
  cv()->part_alignment.origin[0] = 4.6;
  cv()->part_alignment.state = 1;
  for (int i = 0; i < 3; ++i) cv()->part_alignment.matrix[i][i] = 1;
  cv()->inch = 1;
  EXPECT_EQ(fill("C = GEOM/CIRCLE; , INNER, 4", ring(-12.7, 25.4, false)),
            ",INNER,4,1,1.5748,-0.5,2");
}

TEST_F(LearnedArguments, TiesOfAPlanesSideGoToTheLaterAxis) {
  for (const auto& [normal, side] : {std::pair(Vec3(0.6, 0.6, 0.5), "+Y"),
                                     {Vec3(0.5, 0.5, 0.5), "+Z"},
                                     {Vec3(-0.7, 0.1, 0.6), "-X"}}) {
    BuildPlaneIJKCo(co, normal);
    EXPECT_EQ(co.ar[2].arg.str(), side);
  }
}

TEST_F(LearnedArguments, TheTableAngleIsWrittenAsTheMoveReadsIt) {
  const double position[9] = {0, 0, 0, 0, 0, 0, 0, 0, 90.5};
  for (const auto& [format, angle] :
       {std::pair(1, "SHORTEST,90.5"), {2, "SHORTEST,90.3"}, {0, "SHORTEST,1.5795"}}) {
    cv()->second_angle_format = format;
    parse("MOVE/TABLE; SHORTEST");
    (void)CheckArguments(co, 0);
    ASSERT_EQ(BuildAutoCo(co, position), 0);
    EXPECT_EQ(arguments(), angle);
  }
}

TEST_F(LearnedArguments, OnlyATableThatTurnsByItselfTellsItsAngle) {
  for (const auto& [table, mode, result] : {std::tuple(0, 0, kErrArgumentEmpty),
                                            {0, 3, kErrLearnRelativeTurn},
                                            {2, 0, kErrTableAngleNeeded},
                                            {kErrNoTable, 0, kErrNoTable}}) {
    fakes().CanDoDCC = [table](char) { return table; };
    co.comm_opt_num = op::kMoveTable;
    co.ar[0].u.i = mode;
    int empty = 1;
    EXPECT_EQ(CheckAutoCo(co, empty), result);
  }
}

}  // namespace
}  // namespace qt7
