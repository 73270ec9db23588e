// The commands of a part program, with the real scripts and translators.
#include "qt7/cad/translate/translate_commands.h"

#include <csignal>

#include "qt7/cad/translate/translator_call.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/ipc/processes/process_tree.h"
#include "qt7/link/server/events.h"
#include "qt7/plot/language/line_text.h"
#include "tests/iges/sample_files.h"
#include "tests/interpreter/running_program.h"
#include "tests/support/fakes.h"
#include "tests/translate/translator_run.h"

namespace qt7::test {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

TEST(Reply, ItsLastNumberDecides) {
  using enum AlsoSuccess;
  const std::tuple<const char*, AlsoSuccess, int, const char*> cases[] = {
      {"5\n", kNothingElse, 0, ""},
      {"WARNING: 2\n0\n", kZero, 0, ""},
      {"", kZeroOrSilence, 0, ""},
      {"", kZero, -384, ""},
      {"crashed\n", kZeroOrSilence, -384, ""},
      {"0\n", kNothingElse, -384, ""},
      {"4\n\n-384\n", kZero, -384, ""},
      {"No data\n0\n", kNothingElse, -357, "No data"},
      {"4\nSTART: 1 2 3\n-1\r\nFull\r\n", kZero, -357, "Full"}};
  for (const auto& [reply, also_success, status, message] : cases) {
    error_details().error_text.clear();
    EXPECT_EQ(judge_reply(reply, also_success), status) << reply;
    EXPECT_EQ(error_details().error_text, message);
  }
}

// An operator who moves and clicks as he is told.
struct ScriptedPlot : DrawingPlot {
  struct Step {
    double x, y;
    bool click = true;
  };
  int PlotFileAdd(std::string_view path, bool, plot::Point offset) override {
    seen.push_back(format_text("%s %g %g", std::string(path).c_str(), offset.x, offset.y));
    return 0;
  }
  int GetButtonList(plot::Point, int, std::string_view, const FeatureAt& feature_at) override {
    for (const Step& step : steps) feature_at({step.x, step.y}, step.click);
    return ending;
  }
  void HighLight(std::span<const plot::Command> shape, int colour, int) override {
    seen.push_back(std::to_string(colour) + " " + *plot::line_of(shape.back()));
  }

  std::vector<Step> steps;
  int ending = 0;
  std::vector<std::string> seen;
};

class Commands : public RunningProgram {
 protected:
  Commands() {
    copy_settings(tree);
    for (const std::string tool : {"dxfxlate", "vdaxlate", "igesxlate"})
      fs::create_symlink(built_program(tool), tree("/u/qt7/xeq/" + tool));
    register_translate_commands(window);
    for (int axis = 0; axis < 3; ++axis) cv()->part_alignment.matrix[axis][axis] = 1;
    set_feature("PL1", kPlane, 25.4, 0, 0);
  }

  ScriptedPlot window;
};

TEST_F(Commands, APartMayLieInAnyDirectory) {
  const std::string folder = "/u/tmp/our customers/gearboxes/";
  ASSERT_EQ(run("FILE/PATHS; \"" + folder + "\""), 0);
  tree.write(folder + "A.DXF", drawing_of("0 LINE|11 4"));
  for (const char* line :
       {"DXF/CURVESTOSCAN; A.DXF, S, 3, OPEN, DCC, PL1, 0, 0, 9, 0.1, -0.1, 2, 1",
        "VDA/FROMSCAN; S, B.VDA, 3", "IGES/FROMSCAN; S, C.IGS, 3", "DXF/TOMODEL; A.DXF, M"})
    ASSERT_EQ(run(line), 0) << line << error_details().error_text;
  for (const char* name : {"S.NOM", "B.VDA", "C.IGS", "M"})
    EXPECT_NE(tree.read(folder + name), "") << name;

  ASSERT_EQ(run("DXF/TOPLOT; A.DXF, PIC, , , , 200, 100, , F9X15"), 0);
  window.steps = {{1, 0}};
  ASSERT_EQ(run("GOT = DXF/PICK; 0, 0, 3, \"Pick\", 1, 0, PIC"), 0);
  EXPECT_EQ(text_of("GOT[1]"), "CLIN1");
}

TEST_F(Commands, AModelIsConvertedAnewWhenAPointFileIsGoneOrDamaged) {
  tree.write(kCad + "A.DXF", drawing_of("0 LWPOLYLINE|10 1|10 2"));
  ASSERT_EQ(run("DXF/TOMODEL; A.DXF, M, RUNNING"), 0);
  for (const std::string left : {"", "1 0 0\n2 0"}) {
    fs::remove(tree(kCad + "A.001"));
    if (!left.empty()) tree.write(kCad + "A.001", left);
    ASSERT_EQ(run("DXF/TOMODEL; A.DXF, M, RUNNING"), 0);
    EXPECT_EQ(tree.read(kCad + "A.001"), "1 0 0\n2 0 0\n") << left;
  }
  for (const char* line : {"DXF/FROMMODEL; M, A.001", "IGES/FROMMODEL; M, A.001"})
    EXPECT_EQ(run(line), kErrWithOwnText);
  EXPECT_EQ(tree.read(kCad + "A.001"), "1 0 0\n2 0 0\n");
  fs::remove(tree(kCad + "A.001"));
  for (const char* line : {"DXF/FROMMODEL; M, B.DXF", "IGES/FROMMODEL; M, B.IGS"}) {
    EXPECT_EQ(run(line), kErrFileMissing);
    EXPECT_EQ(error_subject().name, kCad + "A.001");
  }
  fs::rename(tree(kCad + "A.DXF"), tree(kCad + "b.dxf"));
  EXPECT_EQ(run("DXF/TOMODEL; B.DXF, N"), kErrFileMissing);
  EXPECT_THAT(explained_error(kErrFileMissing), HasSubstr("b.dxf to B.DXF"));
}

// A script that was killed has told nothing, and nothing may be the reply of a success.
TEST_F(Commands, KilledTranslatorsNeitherSucceedNorFillTheFolder) {
  tree.write(kCad + "A.DXF", drawing_of("0 LWPOLYLINE|10 1|10 2"));
  fs::remove(tree("/u/qt7/xeq/dxfxlate"));
  tree.write("/u/qt7/xeq/dxfxlate", "#!/bin/sh\nkill -KILL $PPID\n");
  fs::permissions(tree("/u/qt7/xeq/dxfxlate"), fs::perms::owner_all);
  EXPECT_EQ(run("DXF/TOMODEL; A.DXF, M"), kErrDrawingTranslation);

  fs::remove(tree("/u/qt7/xeq/dxfxlate"));
  fs::create_symlink(built_program("dxfxlate"), tree("/u/qt7/xeq/dxfxlate"));
  const std::string left = kCad + ".new-123-A.002", at_work = kCad + ".new-124-A.002";
  for (const std::string& path : {left, at_work}) tree.write(path, "1 0 0\n");
  fs::last_write_time(tree(left), fs::file_time_type::clock::now() - std::chrono::hours(2));
  ASSERT_EQ(run("DXF/TOMODEL; A.DXF, M"), 0);
  EXPECT_FALSE(fs::exists(tree(left)));
  EXPECT_TRUE(fs::exists(tree(at_work)));
}

AbortableWork* stopped_run = nullptr;

// The tool itself tells when it is at work.
TEST_F(Commands, AConversionEndsWithTheRun) {
  tree.write(kCad + "A.DXF", drawing_of("0 LINE|11 4"));
  fs::remove(tree("/u/qt7/xeq/dxfxlate"));
  tree.write("/u/qt7/xeq/dxfxlate", "#!/bin/sh\necho $$ > \"$QT7_ROOT/u/tmp/tool\"\nkill -USR1 " +
                                        std::to_string(getpid()) + "\nexec sleep 60\n");
  fs::permissions(tree("/u/qt7/xeq/dxfxlate"), fs::perms::owner_all);
  reset_events();
  AbortableWork work;
  stopped_run = &work;
  std::signal(SIGUSR1, [](int) {
    stopped_run->abort();
    MessageState(true);
  });
  EXPECT_EQ(run("DXF/TOMODEL; A.DXF, M"), kErrAborted);
  std::signal(SIGUSR1, SIG_DFL);
  MessageState(false);
  const int tool = std::stoi(tree.read("/u/tmp/tool"));
  EXPECT_EQ(activity_of(tool), Activity::kEnded);
}

TEST_F(Commands, ADrawingGoesThroughAScanIntoEveryFormat) {
  cv()->inch = 1;
  tree.write(kCad + "A.DXF", drawing_of("0 LINE|11 4"));
  ASSERT_EQ(run("DXF/CURVESTOSCAN; A.DXF, S, 3, CLOSED, DCC, -PL1, 0, 0, 9, 0.1, -0.1, 2, 1"), 0);
  EXPECT_EQ(tree.read("/u/tmp/DXFinfile"),
            "OPTION       DXFCURVESTOSCAN\nUNITS        ENGLISH\nDUNITS       ENGLISH\n"
            "PARTNAME     P\nSCANNAME     S.NOM\nDXFNAME           A.DXF\nDECRES       3\n"
            "OPENCLOSED   CLOSED\nMANUALDCC    DCC\nREFFEAT      -PL1\n"
            "REFXYZ       1.000000 0.000000 0.000000\nREFIJK       0.000000 0.000000 -1.000000\n"
            "DIRPT        0.000000 0.000000 9.000000\nTOLERANCE    0.100000 -0.100000\n"
            "SCANDIAMETER 2.000000\nMINDISTANCE  1.000000\n");
  for (const char* line :
       {"DXF/FROMSCAN; S, B.DXF, 3",
        "DXF/POINTSTOSCAN; B.DXF, T, 3, OPEN, DCC, PL1, 0, 0, 9, 0, 0, 2",
        "VDA/FROMSCAN; T, C.VDA, 3",
        "VDA/POINTSTOSCAN; C.VDA, U, 3, OPEN, DCC, PL1, 0, 0, 9, 0, 0, 2",
        "VDA/TOPLOT; C.VDA, PIC, , , , 200, 100, , F9X15", "IGES/FROMSCAN; U, D.IGS, 3",
        "IGES/POINTSTOSCAN; D.IGS, V, 3, OPEN, DCC, PL1, 0, 0, -1, 0, 0, 2",
        "IGES/FROMSCAN; V, E.IGS, 3, NO, LINES, 5", "IGES/TOMODEL; E.IGS, M",
        "IGES/FROMMODEL; M, F.IGS",
        "IGES/CURVESTOSCAN; F.IGS, W, 3, OPEN, DCC, PL1, 0, 0, -1, 0, 0, 2, 9, NO, NO, 0"})
    ASSERT_EQ(run(line), 0) << line << ": " << GetError(kErrWithOwnText);
  EXPECT_THAT(tree.read(kContour + "W.NOM"), HasSubstr(" MEAS/; 2.667000, 0.000000, 0.000000,"));
  EXPECT_THAT(tree.read(kPlot + "PIC"), HasSubstr("F(\"9x15\")"));
}

TEST_F(Commands, ARunTellsWhatAScanLacksOfItsDrawing) {
  std::string said;
  fakes().UpdateText = [&](std::string_view text) { said += text; };
  const std::string to_scan = "DXF/CURVESTOSCAN; A.DXF, S, 3, OPEN, DCC, PL1, 0, 0, 9, 0, 0, 0, 1";
  for (const auto& [more, lacks] :
       {std::pair{"|0 POINT|0 SPLINE|67 1", ""},
        {"|0 SPLINE|0 ELLIPSE|0 SPLINE", "polylines:\n1 ELLIPSE\n2 SPLINE\n"},
        {"|0 LINE|20 9|21 9|11 4|0 CIRCLE|40 1", "reach so:\n3 outlines\n"}}) {
    tree.write(kCad + "A.DXF", drawing_of(std::string("0 LINE|11 4") + more));
    ASSERT_EQ(run(to_scan), 0);
    EXPECT_THAT(said, EndsWith(lacks));
    EXPECT_EQ(said.empty(), *lacks == 0);
  }
}

TEST_F(Commands, AnEditedScanStaysWhileDrawingAndSettingsDo) {
  const std::string scan = kContour + "S.NOM", by_hand = "! by hand\n";
  const auto is_kept_by = [&](const std::string& values) {
    tree.write(scan, tree.read(scan) + by_hand);
    EXPECT_EQ(run("DXF/CURVESTOSCAN; A.DXF, S, 3, OPEN, DCC, " + values), 0);
    return tree.read(scan).ends_with(by_hand);
  };
  const std::string usual = "PL1, 0, 0, 9, 0, 0, 0, 1";
  tree.write(kCad + "A.DXF", drawing_of("0 LINE|11 4"));
  tree.write(scan, "S = SCAN/START;\n SCAN/END;\n");  // nobody knows from what
  EXPECT_FALSE(is_kept_by(usual));
  EXPECT_TRUE(is_kept_by(usual));
  set_feature("PL1", kPlane, 25.5, 0, 0.1);  // measured on the next part
  EXPECT_TRUE(is_kept_by(usual));
  EXPECT_TRUE(is_kept_by("PL1, 0.1, -0.1, 9, 0, 0, 0, 1")) << "so is the point";
  EXPECT_FALSE(is_kept_by("PL1, 0, 7, 9, 0, 0, 0, 1"));
  set_feature("PL2", kPlane, 25.5, 0, 0.1);
  EXPECT_FALSE(is_kept_by("PL2, 0, 0, 9, 0, 0, 0, 1"));
  EXPECT_FALSE(is_kept_by("PL2, 0, 0, 9, 0, 0, 0, 0.5"));
  tree.write(kCad + "A.DXF", drawing_of("0 LINE|11 5"));
  const std::string edited = tree.read(scan);
  fakes().MsgeConfirm = [](auto, std::string_view question) {
    EXPECT_THAT(std::string(question), HasSubstr("drawing has changed"));
    return false;
  };
  EXPECT_EQ(run("DXF/CURVESTOSCAN; A.DXF, S, 3, OPEN, DCC, PL2, 0, 0, 9, 0, 0, 0, 0.5"),
            kErrRefused);
  EXPECT_EQ(tree.read(scan), edited);
  fakes().MsgeConfirm = [](auto...) { return true; };
  EXPECT_FALSE(is_kept_by("PL2, 0, 0, 9, 0, 0, 0, 0.5"));
  cv()->LearnMode = kLearnMode;
  fakes().DoFileConfirm = [](int, std::string_view, std::string_view) { return 0; };
  EXPECT_FALSE(is_kept_by("PL2, 0, 0, 9, 0, 0, 0, 0.5"));
}

// The scan is 25.4 mm long, and its program isn't in the unit of those that read the drawings.
TEST_F(Commands, OurOwnDrawingsKeepTheirSizeInAProgramOfTheOtherUnit) {
  tree.write(kContour + "s.nom",  // as a stick has brought it
             "S = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE, OPEN, NO\n"
             " MEAS/; 0, 0, 0, 0, 0, -1\n MEAS/; 25.4, 0, 0, 0, 0, -1\n SCAN/END;\n");
  for (const char* line : {"DXF/FROMSCAN; S, A.DXF, 3", "VDA/FROMSCAN; S, A.VDA, 3",
                           "IGES/FROMSCAN; S, A.IGS, 3, NO, LINES, 5"})
    ASSERT_EQ(run(line), 0) << line;
  cv()->inch = 1;
  const auto has_last_point = [&](const std::string& line, const std::string& point) {
    ASSERT_EQ(run(line), 0) << line << ": " << GetError(kErrWithOwnText);
    EXPECT_THAT(tree.read(kContour + "T.NOM"), HasSubstr(" MEAS/; " + point)) << line;
  };
  const std::string to_scan = ", T, 3, OPEN, DCC, PL1, 0, 0, 9, 0, 0, 0";
  // The direction leads away from a point 9 inches above.
  for (const std::string format : {"DXF", "VDA"})
    has_last_point(format + "/POINTSTOSCAN; A." + format + to_scan,
                   format == "DXF" ? "1.000, 0.000, 0.000, 0.110, 0.000, -0.994"
                                   : "1.000, 0.000, 0.000, 0.000, 0.000, -1.000");
  has_last_point("IGES/CURVESTOSCAN; A.IGS" + to_scan + ", 0.5, NO, NO, 0",
                 "0.500000, 0.000000, 0.000000");
  ASSERT_EQ(run("DXF/TOPLOT; A.DXF, PIC, , , , 20, 10, , F9X15"), 0);
  EXPECT_THAT(tree.read(kPlot + "PIC"), HasSubstr("A(1.0,0.0,"));

  // Through a model, and back out.
  for (const std::string format : {"DXF", "IGES"}) {
    const std::string drawing = format == "DXF" ? "DXF" : "IGS";
    ASSERT_EQ(run(format + "/TOMODEL; A." + drawing + ", " + format), 0);
    EXPECT_THAT(tree.read(kCad + format), HasSubstr("\nCADMAN/UNITS; METRIC, DEGREES\n"));
    ASSERT_EQ(run(format + "/FROMMODEL; " + format + ", B." + drawing), 0);
  }
  has_last_point("DXF/POINTSTOSCAN; B.DXF" + to_scan, "1.000, 0.000, 0.000, ");
  has_last_point("IGES/CURVESTOSCAN; B.IGS" + to_scan + ", 0.5, NO, NO, 0",
                 "0.500000, 0.000000, 0.000000");

  // Of a model that doesn't say its unit the program's counts, also on its way back.
  tree.write(kCad + "M", "L = CAD/LINE2PTS; , , , , 0, 0, 0, 1, 0, 0\n");
  ASSERT_EQ(run("IGES/FROMMODEL; M, C.IGS"), 0);
  ASSERT_EQ(run("DXF/FROMMODEL; M, C.DXF"), 0);
  EXPECT_THAT(tree.read(kCad + "C.DXF"), HasSubstr("$INSUNITS\n 70\n1\n"));
  has_last_point("IGES/CURVESTOSCAN; C.IGS" + to_scan + ", 0.5, NO, NO, 0",
                 "0.500000, 0.000000, 0.000000");
}

// Neither model nor scanning is needed to see that the language takes each line.
TEST_F(Commands, EveryStatementOfAConvertedDrawingIsAccepted) {
  fs::copy_file(kSamples + "multiple-layers.dxf", tree(kCad + "A.DXF"));
  std::string colours = "0 TEXT|8 a, \"b\"|7 1st style|1 " + std::string(250, 'x');
  for (int colour = 0; colour < 18; ++colour)
    colours += "|0 CIRCLE|40 1|62 " + std::to_string(colour);
  tree.write(kCad + "B.DXF", drawing_of(colours + "|0 LWPOLYLINE|10 1|10 2"));
  ASSERT_EQ(run("DXF/TOMODEL; A.DXF, A"), 0);
  ASSERT_EQ(run("DXF/TOMODEL; B.DXF, B"), 0);
  ASSERT_EQ(run("DXF/CURVESTOSCAN; A.DXF, S, 3, OPEN, DCC, PL1, 0, 0, 9, 0, 0, 2, 50"), 0);
  std::map<std::string, int> count;
  std::istringstream lines(tree.read(kCad + "A") + tree.read(kCad + "B") +
                           tree.read(kContour + "S.NOM"));
  for (std::string line; std::getline(lines, line); ++count[co.Option.str()]) {
    co = {};
    EXPECT_LE(line.size(), 198u);
    ASSERT_EQ(BuildStruct(line, co), 0) << line;
    ASSERT_EQ(CheckArguments(co, 0), 0) << line;
  }
  EXPECT_EQ(count["LINE2PTS"], 10);
  EXPECT_EQ(count["LAYER"], 3);
}

TEST_F(Commands, ARunTellsWhatAModelLacksOfItsDrawing) {
  const std::string dxf = "DXF/TOMODEL; A.DXF, M", iges = "IGES/TOMODEL; A.IGS, M";
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {dxf, drawing_of("0 LINE|11 4|0 DIMENSION|0 INSERT|67 1"), ""},
      {dxf, drawing_of("0 LINE|11 4|0 INSERT|0 3DSOLID|0 INSERT"),
       "polylines:\n1 3DSOLID\n2 INSERT\n"},
      {iges, iges_file({{"110,0,0,0,1,0,0;"}}), ""},
      {iges, iges_file({{"126,0;"}}), "arcs:\n1 Rational B-Spline Curve\n"}};
  for (const auto& [line, drawing, lacks] : cases) {
    screen.clear();
    tree.write(kCad + (line == dxf ? "A.DXF" : "A.IGS"), drawing);
    ASSERT_EQ(run(line), 0) << GetError(kErrWithOwnText);
    EXPECT_THAT(screen, EndsWith(lacks));
    EXPECT_EQ(screen.empty(), lacks.empty());
  }
}

TEST_F(Commands, AModelThatIsUpToDateStaysAndLearningAsksBeforeADrawingIsReplaced) {
  tree.write(kCad + "A.DXF", drawing_of("0 LINE|11 4"));
  tree.write(kCad + "M", "!\n");
  fs::last_write_time(tree(kCad + "A.DXF"),
                      fs::last_write_time(tree(kCad + "M")) - std::chrono::hours(1));
  EXPECT_EQ(run("DXF/TOMODEL; A.DXF, M, RUNNING"), 0);
  EXPECT_EQ(tree.read(kCad + "M"), "!\n");
  EXPECT_EQ(run("DXF/TOMODEL; A.DXF, M, LEARNING"), 0);
  EXPECT_THAT(tree.read(kCad + "M"), HasSubstr("CLIN1"));

  cv()->LearnMode = kLearnMode;
  fakes().DoFileConfirm = [](int, std::string_view, std::string_view) { return kErrRefused; };
  EXPECT_EQ(run("DXF/FROMMODEL; M, A.DXF"), kErrRefused);
  EXPECT_EQ(co.ar[1].ArgError, kErrRefused);
}

// All sources are older than what was made of them.
TEST_F(Commands, WhatWasMadeFromAnotherFileIsntUpToDate) {
  const auto put = [&](const std::string& name, const std::string& text, int days_ago) {
    tree.write(kCad + name, text);
    fs::last_write_time(tree(kCad + name),
                        fs::file_time_type::clock::now() - std::chrono::days(days_ago));
  };
  const auto expect = [&](const std::string& line, const std::string& part) {
    ASSERT_EQ(run(line), 0) << line << error_details().error_text;
    EXPECT_THAT(tree.read(kCad + co.ar[1].arg.str()), HasSubstr(part)) << line;
  };
  for (const std::string format : {"DXF", "IGES"}) {
    const std::string ending = format == "DXF" ? ".DXF" : ".IGS";
    const auto draw = [&](const std::string& name, const std::string& x, int days_ago) {
      put(name + ending,
          format == "DXF" ? drawing_of("0 POINT|10 " + x) : iges_file({{"116," + x + ",0,0;"}}),
          days_ago);
    };
    const std::string to_model = format + "/TOMODEL; ", model = ending + ", M";
    draw("LEFT", "1", 9);
    draw("RIGHT", "2", 9);
    expect(to_model + "LEFT" + model, ", 1");
    expect(to_model + "RIGHT" + model, ", 2");
    draw("RIGHT", "3", 8);  // a revision of the same size
    expect(to_model + "RIGHT" + model, ", 3");
    // What a person has changed stays.
    tree.write(kCad + "M", tree.read(kCad + "M") + "! by hand\n");
    expect(to_model + "RIGHT" + model, "! by hand");
    fs::last_write_time(tree(kCad + "RIGHT" + ending), fs::file_time_type::clock::now());
    expect(to_model + "RIGHT" + model, "! by hand");

    put("A", "P = CAD/POINT; , , , , 4, 0, 0\n", 9);
    put("B", "P = CAD/POINT; , , , , 5, 0, 0\n", 9);
    expect(format + "/FROMMODEL; A, OUT" + ending, format == "DXF" ? " 10\n4\n" : "116,4.");
    expect(format + "/FROMMODEL; B, OUT" + ending, format == "DXF" ? " 10\n5\n" : "116,5.");

    put("C", "P = CAD/POLYLINE; , , , , PTS\n", 9);
    for (const std::string x : {"6", "7"}) {  // the curve was measured again
      put("PTS", "0 0 0\n" + x + " 0 0\n", 0);
      expect(format + "/FROMMODEL; C, CURVE" + ending,
             format == "DXF" ? " 10\n" + x + "\n" : "," + x + ".");
    }
  }
  put("M", "T = CAD/TEXT; , , , , 0, 0, 0, \"Made from steel\"\n", 1);
  expect("DXF/TOMODEL; LEFT.DXF, M", "steel");
  // Older versions named the drawing's date, which a FAT stick or a ZIP rounds.
  const std::string drawing = tree.read(kCad + "LEFT.DXF");
  for (const auto& [second, part] : {std::pair{"0", "by hand"}, {"2", "by hand"}, {"5", ", 1"}}) {
    fs::last_write_time(tree(kCad + "LEFT.DXF"),
                        std::chrono::file_clock::from_sys(
                            std::chrono::system_clock::from_time_t(1774742401)));  // 00:00:01
    put("M",
        format_text("! Made from LEFT.DXF of 2026-03-29 00:00:0%s, %zu bytes\n! by hand\n", second,
                    drawing.size()),
        1);
    expect("DXF/TOMODEL; LEFT.DXF, M", part);
  }
  // The oldest ones named the drawing only.
  put("M", "! File /u/qt7/part/P/cad/LEFT.DXF converted 31-Dec-99/23:59:59\n", 1);
  expect("DXF/TOMODEL; LEFT.DXF, M", "31-Dec-99");
  expect("DXF/TOMODEL; RIGHT.DXF, M", "CAD/POINT");
}

TEST_F(Commands, NoFailurePassesForSuccess) {
  EXPECT_EQ(run("DXF/TOMODEL; NONE.DXF, M"), kErrFileMissing);
  EXPECT_EQ(run("DXF/FROMSCAN; NONE, A.DXF, 3"), kErrFileMissing);
  tree.write(kCad + "A.DXF", drawing_of("0 LINE|11 4"));
  EXPECT_EQ(run("DXF/TOPLOT; A.DXF, PIC, YES, 1, , 200, 100, , F9X15"), kErrArgumentsNeeded);
  EXPECT_EQ(co.ar[4].ArgError, kErrAutoArgumentEmpty);
  // Its exit status is 127, by which a shell says that there is no such program.
  EXPECT_EQ(run("DXF/POINTSTOSCAN; A.DXF, S, 3, OPEN, DCC, PL1, 0, 0, 9, 0, 0, 2"),
            kErrWithOwnText);
  EXPECT_THAT(GetError(kErrWithOwnText), StartsWith("The drawing has no points"));
  tree.write(kCad + "A.IGS", iges_file({{"110,0,0,0,1,0,0;"}}));
  EXPECT_EQ(run("IGES/POINTSTOSCAN; A.IGS, S, 3, OPEN, DCC, PL1, 0, 0, -1, 0, 0, 2"),
            kErrWithOwnText);
  EXPECT_EQ(GetError(kErrWithOwnText), "No data in file /u/tmp/IGESDropFile");
  ASSERT_EQ(run("IGES/CURVESTOSCAN; A.IGS, L, 3, OPEN, DCC, PL1, 0, 0, -1, 0, 0, 2, 9, NO, NO, 0"),
            0);
  fs::create_directory(tree(kCad + "B.IGS"));
  EXPECT_EQ(run("IGES/FROMSCAN; L, B.IGS, 3, NO, LINES, 5"), kErrWithOwnText);
  EXPECT_THAT(tree.read("/u/tmp/IGESoutfile"), StartsWith("4\n"));
  EXPECT_THAT(GetError(kErrWithOwnText), HasSubstr("IGES output file"));

  fs::remove(tree("/u/qt7/xeq/dxfxlate"));
  tree.write("/u/qt7/xeq/dxfxlate", "#!/bin/sh\nkill -KILL $$\n");
  fs::permissions(tree("/u/qt7/xeq/dxfxlate"), fs::perms::owner_all);
  tree.write("/u/tmp/DXFoutfile", "5\n");
  EXPECT_EQ(run("DXF/FROMSCAN; S, B.DXF, 3"), kErrDrawingTranslation);
  EXPECT_EQ(run("DXF/TOMODEL; A.DXF, M"), kErrDrawingTranslation);
  fs::remove(tree("/u/tmp/DXFinfile"));
  fs::create_directory(tree("/u/tmp/DXFinfile"));
  EXPECT_EQ(run("DXF/TOMODEL; A.DXF, M"), kErrCreate);
}

class Picking : public Commands {
 protected:
  int plot(const std::string& entities) {
    tree.write(kCad + "A.DXF", drawing_of(entities));
    return run("DXF/TOPLOT; A.DXF, PIC, YES, 1, 2, 200, 100, , F9X15, RED");
  }
  int pick(std::vector<ScriptedPlot::Step> steps) {
    window.steps = std::move(steps);
    window.seen.clear();
    return run("GOT = DXF/PICK; 0, 0, 3, \"Pick\", 1, 0, PIC");
  }
};

TEST_F(Picking, NamesAreStoredInTheOrderOfPicking) {
  ASSERT_EQ(plot("0 LINE|11 10|0 ARC|10 50|40 10|50 350|51 10|0 CIRCLE|20 50|40 5"), 0);
  EXPECT_THAT(window.seen, ElementsAre(kPlot + "PIC 1 2"));
  EXPECT_THAT(tree.read(kPlot + "PIC"), HasSubstr("C(4)"));

  // Beyond the line's end and beside the arc there is nothing.
  ASSERT_EQ(pick({{5, 1}, {10.5, 0}, {40, 0}, {1, 51}, {60, -1}, {5, 0}, {5, 1.1}}), 0);
  EXPECT_EQ(value_of("GOT[0]"), "2");
  EXPECT_EQ(text_of("GOT[1]") + " " + text_of("GOT[2]"), "CIR1 ARC1");

  ASSERT_EQ(pick({{5, 0, false}, {6, 0, false}, {60, 1, false}, {60, 1}, {99, 99, false}}), 0);
  const std::string line = "L(10.0,0.0)\n", arc = "E(50.0,0.0,20.0,20.0,350.0,20.0,0)\n";
  EXPECT_THAT(window.seen, ElementsAre("4 " + line, "0 " + line, "4 " + arc, "5 " + arc));

  window.ending = kErrAborted;
  EXPECT_EQ(pick({{5, 0}, {0, 50}}), kErrAborted);
  EXPECT_EQ(value_of("GOT[0]") + text_of("GOT[1]"), "1ARC1");
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(pick({{5, 0}}), 0);
  EXPECT_EQ(value_of("GOT[0]"), "0");
}

TEST_F(Picking, FifteenFeaturesCountAndADamagedListIsAnError) {
  std::string lines = "0 POINT";
  std::vector<ScriptedPlot::Step> clicks;
  for (int i = 0; i < 20; ++i) {
    lines += format_text("|0 LINE|20 %d|11 10|21 %d", 5 * i, 5 * i);
    clicks.insert(clicks.begin(), {5, 5.0 * i});
  }
  ASSERT_EQ(plot(lines), 0);
  ASSERT_EQ(pick(clicks), 0);
  EXPECT_EQ(value_of("GOT[0]") + text_of("GOT[1]") + text_of("GOT[15]"), "15CLIN15CLIN1");

  EXPECT_EQ(run("GOT = DXF/PICK; 0, 0, 3, \"Pick\", 1, 1, PIC"), kErrWithOwnText);
  EXPECT_EQ(GetError(kErrWithOwnText), "This option not yet available");
  tree.write(kInfo + "PIC", "L 38102 0 0\n1 2 x\n");
  EXPECT_EQ(pick({}), kErrWithOwnText);
  EXPECT_THAT(GetError(kErrWithOwnText), EndsWith("PIC, line 2"));
}

TEST_F(TranslatorRun, AProgramConvertsAtTheConsole) {
  fs::create_symlink(built_program("vdaxlate"), tree("/u/qt7/xeq/vdaxlate"));
  tree.write(kCad + "A.VDA", "$$ by hand\nS = PSET / 3, 1, 2, 0, 2, 2, 0, 3, 4, 0\nS = END\n");
  tree.write("/u/tmp/P.txt",
             "VDA/POINTSTOSCAN; A.VDA, S, 3, OPEN, DCC, XY_PLANE, 0, 0, 0, 0.1, -0.1, 2\n"
             "VDA/FROMSCAN; S, B.VDA, 1\nENDOF/PROGRAM;\n");
  const std::string printed =
      output_of(built_program("run_program") + " " + tree("/u/tmp/P.txt").string() + " 2>&1");
  ASSERT_EQ(exit_code, 0) << printed;
  EXPECT_THAT(tree.read(kCad + "B.VDA"), HasSubstr("3.0, 4.0, 0.0"));
}

}  // namespace
}  // namespace qt7::test
