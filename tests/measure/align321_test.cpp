#include <gtest/gtest.h>

#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/geometry/alignment/nominal_points.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/replace_program.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/align321/computation.h"
#include "qt7/measure/align321/convergence.h"
#include "qt7/measure/align321/display.h"
#include "qt7/measure/align321/features.h"
#include "qt7/measure/align321/generation.h"
#include "qt7/measure/align321/state.h"
#include "qt7/store/program/command_records.h"
#include "tests/measure/simulated_machine.h"
#include "tests/support/full_disk.h"

namespace qt7 {
namespace {

struct Display : AlignmentDisplay {
  void StatWinDisplay(std::string_view text) override { status = text; }
  int choose(std::string_view text, std::string_view, std::span<const std::string>) override {
    return question = text, reply;
  }
  std::string status, question;
  int reply = 0;
} display;

}  // namespace

AlignmentDisplay& the_alignment_display() { return display; }

namespace test {
namespace {

constexpr char kPath[] = "/u/tmp/NOM";
const std::string kHead = "7\nmetric\n0.01\n2\nz\n+Y\n+X\n";
const std::string kLevel = "L L1 10 10 0 0 0 1\nL L2 90 10 0 ? ? ?\nL L3 50 60 10 ? ? ?\n";
const std::string kRest = "A A1 10 0 -5 ? ? ?\nA A2 80 5 -5 ? ? ?\nO O1 0 30 -5 ? ? ?\n";

class SixPoints : public SimulatedMachine {
 protected:
  SixPoints() {
    FreeMisc321();
    display = {};
    Misc321.clearance = {100, 50, 200};
  }

  int load(const std::string& text) {
    EXPECT_EQ(replace_file(kPath, text), 0);
    const int error = LocReadNom321(kPath, data);
    return error ? error : LocCheckNom321(data);
  }

  // The part is turned by 30 degrees and shifted.
  static void put(const std::string& name, double x, double y, double z) {
    const double c = std::cos(D_PI6), s = std::sin(D_PI6);
    set_feature(name, kPoint, 100 + c * x - s * y, 50 + s * x + c * y, 20 + z);
  }
  static void put_all() {
    put("L1", 10, 10, 0), put("L2", 90, 10, 0), put("L3", 50, 60, 10);
    put("A1", 10, 0, -5), put("A2", 80, 5, -5), put("O1", 0, 30, -5);
  }
  int align() {
    const int error = CheckFeats321Execute(data);
    return error ? error : Align321(data, false);
  }

  void learn(std::initializer_list<std::string> lines) {
    for (const std::string& line : lines)
      ASSERT_EQ(pass1(line, kPassParse | kPassWrite, co), 0) << line;
  }
  std::string program() {
    int64_t position = 0;
    RewindCoRTL(position);
    std::string all;
    for (std::string line; ReadCoRTL(co) && command_text(co, line) == 0;) all += line;
    std::erase(all, ' ');
    return all;
  }
  int generate() {
    Misc321.iterates = true;
    Misc321.before = cv()->part_alignment;
    if (const int error = CheckFeats321Learn(data)) return error;
    const int error = align();
    return error ? error : Create321LEARN(data);
  }

  Nom321 data;
};

TEST_F(SixPoints, AFaultyFileNamesItsLineAndLeavesTheData) {
  ASSERT_EQ(load("!" + std::string(300, 'x') + "\r\n" + kHead + kLevel + kRest), 0);
  const struct {
    std::string text;
    int code;
    const char* said;
  } cases[] = {{kHead + kLevel + "\n" + kRest, -367, "NOM, line 11"},
               {kHead + kLevel + "B A1 1 2 3 ? ? ?\n", -357, "unknown letter (B)"},
               {kHead + kLevel + "A A1 1 2\n", -357,
                "line 11: Nominal points: a column is missing TURN 1 Z"},
               {kHead + kLevel + kRest + "O O2 1 2 3 ? ? ?\n", -357, "ORIGIN (1)"},
               {kHead + kLevel.substr(19) + kRest, -357, "LEVEL (1)"},
               {kHead + "L " + std::string(25, 'N') + " 1 2 3 ? ? ?\n", -89, "line 8"},
               {"1\nMETRIC\n", -357, "Greatest error"}};
  for (const auto& [text, code, said] : cases) {
    EXPECT_EQ(load(text), code) << text;
    EXPECT_NE(explained_error(code).find(said), std::string::npos) << explained_error(code);
    EXPECT_EQ(data.groups[kOriginGroup][0].fields[kNameField], "O1");
  }
}

TEST_F(SixPoints, OnlySoundDataAreWrittenAndComeBackTheSame) {
  ASSERT_EQ(load(kHead + kLevel + kRest), 0);
  EXPECT_EQ(data.items[kVersionItem] + data.items[kAxisItem], "1+Z");
  const Nom321 sound = data;
  ASSERT_EQ(LocWriteNom321(kPath, data), 0);
  for (const auto& [item, text] : {std::pair{1, "INCH"}, {2, "0"}, {3, ""}, {4, "+W"}, {6, "-Z"}}) {
    data = sound;
    ASSERT_EQ(LocSPut321Data(data, item, text), 0);
    EXPECT_EQ(LocWriteNom321(kPath, data), -357) << item;
  }
  data = sound;
  ASSERT_EQ(LocSPut321Feat(data, nominal_address(kAxisGroup, 2, 1), "1 + 2"), 0);
  EXPECT_EQ(LocWriteNom321(kPath, data), -357);
  ASSERT_EQ(LocReadNom321(kPath, data), 0);
  EXPECT_EQ(data.items, sound.items);
  EXPECT_EQ(data.groups[kLevelGroup][1].fields, sound.groups[kLevelGroup][1].fields);
}

TEST_F(SixPoints, ATurnedAndShiftedPartIsFoundByOneAlignment) {
  put_all();
  set_feature("DOME", kPoint, 50, 60, 10);
  const std::string in_inches =
      "1\nENGLISH\n0.001\n2\n+Z\n+Y\n+X\nL L1 1 1 ~ ? ? ?\nL L2 1 1 0 ? ? ?\nL L3 DOME ? ? ? ? ?\n"
      "A A1 1 0 1 ? ? ?\nA A2 1 5/25.4 1 ? ? ?\nO O1 0 1 1 ? ? ?\n";
  for (const std::string& file : {kHead + kLevel + kRest, in_inches}) {
    cv()->part_alignment = {};
    Misc321.passes = 0;
    ASSERT_EQ(load(file), 0);
    ASSERT_EQ(align(), 0) << GetError(-357);
    const AlignRec& part = cv()->part_alignment;
    EXPECT_LT(length(Vec3(part.origin) - Vec3(100, 50, 20)), 1e-5) << file;
    EXPECT_NEAR(std::atan2(part.matrix[1][0], part.matrix[0][0]) * RADI, 30, 1e-5);
    EXPECT_FALSE(cv()->inch);
  }
}

// All points would fit in a frame that is mirrored.
TEST_F(SixPoints, AnAxisWithTheWrongSignIsRefused) {
  put_all();
  for (const auto& [axes, said] :
       {std::pair{"+Z\n-Y\n+X\n", "Turning axis (-Y)"}, {"+Z\n+Y\n-X\n", "Origin axis (-X)"}}) {
    ASSERT_EQ(load("1\nMETRIC\n0.01\n2\n" + std::string(axes) + kLevel + kRest), 0);
    EXPECT_EQ(align(), -357);
    EXPECT_NE(GetError(-357).find(said), std::string::npos) << GetError(-357);
    EXPECT_EQ(cv()->part_alignment.state, 0);
  }
}

// They are 0 in files whose alignment never aims at its nominal points.
TEST_F(SixPoints, CoordinatesThatTheAlignmentDoesNotNeedMayBeLeftOut) {
  put_all();
  put("A1", 10, 0, 30), put("A2", 80, 5, 30), put("O1", 20, 30, 30);
  ASSERT_EQ(load("1\nMETRIC\n0.01\n2\n+Z\n+Y\n+X\nL L1 0 ~ 0 ? ? ?\nL L2 0 ~ 0 ? ? ?\n"
                 "L L3 0 ~ 10 ? ? ?\nA A1 0 0 ~ ? ? ?\nA A2 0 5 ~ ? ? ?\nO O1 20 ~ ~ ? ? ?\n"),
            0);
  ASSERT_EQ(align(), 0) << GetError(-357);
  EXPECT_LT(length(Vec3(cv()->part_alignment.origin) - Vec3(100, 50, 20)), 1e-5);
}

TEST_F(SixPoints, AFailureLeavesAlignmentAndUnit) {
  put_all();
  ASSERT_EQ(load("1\nENGLISH\nNOSUCH\n2\nZ\nY\nX\n" + kLevel + kRest), 0);
  EXPECT_EQ(align(), -357);
  EXPECT_FALSE(cv()->inch);
  ASSERT_EQ(load(kHead + kLevel + kRest), 0);
  Misc321.clearance = {100, 50, 20};  // in the level plane
  EXPECT_NE(align(), 0);
  EXPECT_EQ(cv()->part_alignment.state, 0);
  EXPECT_EQ(Misc321.passes, 0);
}

TEST_F(SixPoints, AtTheLastPassTheOperatorDecides) {
  put_all();
  ASSERT_EQ(load(kHead + kLevel + kRest), 0);
  ASSERT_EQ(align(), 0);
  EXPECT_EQ(Converge321(data), 0);
  EXPECT_TRUE(Misc321.converged);
  put("A2", 83, 5.02, -4);
  EXPECT_EQ(Converge321(data), 0);
  EXPECT_FALSE(Misc321.converged);
  EXPECT_EQ(display.question, "");
  EXPECT_NE(display.status.find("A2             83.000      5.020     -4.000     0.020(+Y)"),
            std::string::npos)
      << display.status;

  Misc321.passes = 2;
  for (const auto& [reply, result, converged] :
       {std::tuple{0, 0, false}, {1, 0, true}, {2, -197, false}}) {
    display.reply = reply;
    EXPECT_EQ(Converge321(data), result);
    EXPECT_EQ(Misc321.converged, converged);
    EXPECT_TRUE(display.question.find("A2") != std::string::npos &&
                display.question.find("A1") == std::string::npos);
  }
}

TEST_F(SixPoints, TheLearnedCommandsBecomeTwoPasses) {
  put_all();
  ASSERT_EQ(load(kHead + kLevel + kRest), 0);
  learn({"A321CLRPT = COUNTER/READ; 1", "MOVE/PROBE; 100, 50, 40", "L1 = GEOM/POINT; YES",
         "MEASURE/; 103, 64, 22, 0, 0.1, -1, 4", "DONE/;", "MOVE/RELATIVE; 0, 10, 0",
         "MOVE/ALL; P.X, P.Y, P.Z, 90, 0", "PROGRAM/PAUSE; \"Mind, the clamp\"",
         "A1 = GEOM/CYLINDER; INNER, 8, 1, 2, 3, 6, 100, 50, 30", "DONE/;"});
  ASSERT_EQ(generate(), 0) << GetError(-357);
  EXPECT_EQ(
      program(),
      "A321CLRPT=COUNTER/READ;1\n"
      "L1=GEOM/POINT;YES\nMANU/HITS;1\nDONE/;\nMOVE/WRIST;90,0\nPROGRAM/PAUSE;\"Mind,theclamp\"\n"
      "A1=GEOM/CYLINDER;\nMANU/HITS;8\nDONE/;\n"
      "PROG/PAUSE;\"Movetheprobetoaclearplaceabovethepart,thenpressOK.\"\n"
      "A321/ALIGN;\n"
      "MOVE/PROBE;0.0000,0.0000,20.0000\nL1=GEOM/POINT;YES\n"
      "MEASURE/;10.0000,10.0000,0.0000,0.0000,0.0000,-1.0000,0.0000\nDONE/;\n"
      "MOVE/RELATIVE;5.0000,8.6603,0.0000\nMOVE/ALL;P.X,P.Y,P.Z,90,0\n"
      "PROGRAM/PAUSE;\"Mind,theclamp\"\n"
      "A1=GEOM/CYLINDER;INNER,8,10.0000,0.0000,-5.0000,6,0.0000,0.0000,10.0000\nDONE/;\n"
      "A321/END;\n");
}

TEST_F(SixPoints, EachPassGoesThroughTheUnitsInWhichItWasLearned) {
  put_all();
  ASSERT_EQ(load(kHead + kLevel + kRest), 0);
  Misc321.starts_by_itself = true;
  cv()->inch = 1;
  learn({"UNITS/INCH;", "A321CLRPT = COUNTER/READ; 1", "MOVE/RELATIVE; 0, 0, 1", "UNITS/MM;",
         "MOVE/RELATIVE; 0, 0, 25.4", "UNITS/INCH;"});
  ASSERT_EQ(generate(), 0) << GetError(-357);
  EXPECT_TRUE(cv()->inch);
  EXPECT_TRUE(
      program().ends_with("A321/ALIGN;\nUNITS/INCH;\nMOVE/RELATIVE;0.0000,0.0000,1.0000\n"
                          "UNITS/MM;\nMOVE/RELATIVE;0.0000,0.0000,25.4000\n"
                          "UNITS/INCH;\nA321/END;\n"))
      << program();
}

TEST_F(SixPoints, AHoleInASheetCanBeTouchedByHandWithoutItsDirection) {
  put_all();
  ASSERT_EQ(load(kHead + kLevel + kRest), 0);
  learn({"A321CLRPT = COUNTER/READ; 1", "H = SHEET_METAL/HOLE; , , 4, 1, 2, 3, 0, 0, 1, 12",
         "DONE/;", "G = SHEET_METAL/HOLE; , EXECUTE, 3, 1, 2, 3, 0, 0, 1, 12", "DONE/;"});
  ASSERT_EQ(generate(), 0) << GetError(-357);
  EXPECT_NE(program().find("HOLE;,LEARN,4\nMANU/HITS;4\nDONE/;\nG=SHEET_METAL/HOLE;,EXECUTE,3\n"),
            std::string::npos)
      << program();
}

TEST_F(SixPoints, AFailedGenerationLeavesTheProgram) {
  put_all();
  ASSERT_EQ(load(kHead + kLevel + kRest), 0);
  learn({"PROGRAM/PAUSE; \"Clamp\""});
  EXPECT_EQ(generate(), -357);
  learn({"A321CLRPT = COUNTER/READ; 1", "MOVE/PROBE; 1, 2, 3"});
  const std::string learned = program();
  {
    const FullDisk full(150);
    EXPECT_EQ(generate(), kErrWrite);
  }
  EXPECT_EQ(program(), learned);
  learn({"MOVE/PROBE; 1, Y, 3"});
  EXPECT_EQ(generate(), -357);
  EXPECT_NE(GetError(-357).find("1, Y, 3"), std::string::npos) << GetError(-357);
}

}  // namespace
}  // namespace test
}  // namespace qt7
