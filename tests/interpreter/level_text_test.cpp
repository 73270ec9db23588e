// Insert mode, and the texts of levels that are left without their end command.
#include "qt7/interpreter/run/level_text.h"

#include <sys/wait.h>
#include <unistd.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/program_set.h"
#include "tests/interpreter/requests.h"
#include "tests/support/full_disk.h"

namespace qt7::test {
namespace {

using namespace std::chrono_literals;

class LevelText : public Requests {
 protected:
  static constexpr int kRunLine = 7, kLearnLine = 83, kLearnAndRun = 87;
  static constexpr const char* kSubroutine = "/u/qt7/usr_data/sub/SUB";

  LevelText() { std::filesystem::create_directories(tree("/u/qt7/usr_data/sub")); }

  void insert(const std::string& head, const std::string& tail) {
    ASSERT_EQ(compile(head + tail, kLearnMode), 0);
    ASSERT_EQ(begin_insert(head, tail), 0);
    ASSERT_EQ(line(kLearnLine, "V=9"), 0);
  }
  static int recover(std::vector<LostLines>& found) {
    return recover_lost_levels([&found](const LostLines& lost) {
      found.push_back(lost);
      return 0;
    });
  }
  std::string packed(const char* path = kText) {
    std::string text = tree.read(path);
    std::erase(text, ' ');
    return text;
  }
};

TEST_F(LevelText, TheJoinedTextHasOneEndAndThatLast) {
  const struct {
    const char *head, *tail, *learned, *joined;
  } cases[] = {
      {"A=1\n", "B=2\nC=3\n", "ENDOF/PROGRAM;", "A=1\nV=9\nB=2\nC=3\nENDOF/PROGRAM;\n"},
      {"A=1\n", "B=2\nendof/program;", "ENDOF/PROGRAM;", "A=1\nV=9\nB=2\nENDOF/PROGRAM;\n"},
      {"A=1\nENDOF/PROGRAM;\n", "", "ENDOF/PROGRAM;", "A=1\nV=9\nENDOF/PROGRAM;\n"},
      {"A=1\nENDOF/PROGRAM;\n", "B=2\n", "!", "A=1\nV=9\n!\nENDOF/PROGRAM;\nB=2\n"},
      {"A=1\n", "F=ENDOF/PROGRAM;\n!c\n", "ENDOF/PROGRAM;", "A=1\nV=9\n!c\nF=ENDOF/PROGRAM;\n"},
      {"A=1\n", "ENDOF/PROGRAM;\n", "G=ENDOF/PROGRAM;", "A=1\nV=9\nG=ENDOF/PROGRAM;\n"},
      {"A=1\n", "! ENDOF/PROGRAM;\n", "!", "A=1\nV=9\n!\n!ENDOF/PROGRAM;\n"},
  };
  for (const auto& c : cases) {
    insert(c.head, c.tail);
    ASSERT_EQ(line(kLearnLine, c.learned), 0);
    ASSERT_EQ(BuildAscii(), 0);  // as an editor or a step does
    EXPECT_EQ(tree.read(kText), std::string(c.head) + c.tail) << "only the join touches it";
    ASSERT_EQ(bBuildAscii("test"), 0);
    EXPECT_EQ(packed(), c.joined);
    EXPECT_FALSE(binsert_on() || tree.exists(bTmpTail()));
  }
  ASSERT_EQ(bBuildAscii("again"), 0);
  EXPECT_EQ(packed(), std::end(cases)[-1].joined) << "the stored program has the tail too";
}

// Reports state only what has changed, so those behind the insertion count on lines above it.
TEST_F(LevelText, WhatIsInsertedLeavesTheJudgementOfLaterFeaturesAlone) {
  const std::string head =
      "UNITS/MM;\nREPORT/NOMINAL;D,20,0.01,-0.01\nREPORT/NOMINAL;T,0.08,0,0\n"
      "REPORT/FORMAT;TOLERANCE,TP_RFS,SCREEN\n";
  const std::string tail = "REPORT/NOMINAL;D,12,0.02,0\nREPORT/FEATURE;B,DT,,SCREEN\n";
  const std::string report = "REPORT/FEATURE;ORIGIN,DT,,SCREEN\n";
  const std::string looser = "REPORT/NOMINAL;D,8,0.1,-0.1\nREPORT/NOMINAL;T,0.3,0,0\n";
  const std::string tight = "REPORT/NOMINAL;T,0.08,0,0\n";
  const struct {
    std::string learned, restated;
  } cases[] = {
      {looser + report, tight},
      {"REPORT/FORMAT;TOLERANCE,BY_AXIS,SCREEN\n" + report,
       "REPORT/FORMAT;TOLERANCE,TP_RFS,SCREEN\n"},
      {"REPORT/NOMINAL;F,0,0.1,0\nREPORT/FORMAT;TOLERANCE,TP_RFS,PRINTER\n" + report,
       "REPORT/FORMAT;MEASURED,BY_AXIS,PRINTER\nREPORT/NOMINAL;F,0,0,0\n"},
      {"UNITS/INCH;\nREPORT/NOMINAL;T,0.01,0,0\n" + report, "UNITS/MM;\n" + tight},
      {report + "REPORT/NOMINAL;T,0.3,0,0\n", ""},  // meant for those behind it
  };
  for (const auto& c : cases) {
    insert(head, tail);
    std::istringstream learned(c.learned);
    for (std::string text; std::getline(learned, text);) ASSERT_EQ(line(kLearnLine, text), 0);
    ASSERT_EQ(bBuildAscii("test"), 0);
    EXPECT_EQ(packed(), head + "V=9\n" + c.learned + c.restated + tail);
  }
}

// Nor does a program have to state what it begins with.
TEST_F(LevelText, WhatIsInsertedLeavesAllThatTheLaterLinesCountOn) {
  const std::string report = "REPORT/FEATURE;ORIGIN,D,,SCREEN\n",
                    bore = "REPORT/NOMINAL;D,20,0.01,-0.01\n", move = "P=DEFINE/POINT;1,2,3\n",
                    units = "UNITS/MM;\n", plane = "REPORT/STD_PLANE;XY_PLANE\n",
                    limits = "REPORT/NOMINAL;D,,0.02,-0.02\n";
  const struct {
    std::string head, learned, restated, tail;
  } cases[] = {
      {"A=1\n", "UNITS/INCH;\nA=2\n", units, move},
      {"A=1\n", "SYSTEM/3D;\nA=2\n", "SYSTEM/2D;\n", move},
      {"SYSTEM/3D;\n", "A=2\nSYSTEM/2D;\n", "", move},  // meant for those behind it
      {bore, "UNITS/INCH;\nREPORT/NOMINAL;D,1,0.1,0\n" + report, units + bore, report},
      {bore, "REPORT/NOMINAL;D,8,0.1,-0.1\n" + report, bore, limits + report},
      {bore, "REPORT/STD_PLANE;YZ_PLANE\n" + report, plane, report},
      {bore, "REPORT/NOMINAL;D,12,5,-5\n" + report, bore, "LOOP/END;\n"},
      {bore + "EXEC/SUBROUTINE;SUB\n", "REPORT/NOMINAL;D,12,5,-5\n" + report,
       "REPORT/NOMINAL;D,8,0.01,-0.01\n", report},
      {"A=1\n", "REPORT/FORMAT;TOLERANCE,BY_AXIS,SCREEN\n" + report,
       "REPORT/FORMAT;MEASURED,BY_AXIS,SCREEN\n", report},
      {units + bore, "!\n", "", report},
  };
  fakes().DoFileConfirm = [](auto...) { return 0; };
  ASSERT_EQ(compile("! main\n", kLearnMode), 0);
  ASSERT_EQ(line(kLearnAndRun, "SUB = SUBROUTINE/START;"), 0);
  ASSERT_EQ(line(kLearnLine, "REPORT/NOMINAL; D, 8, 0.01, -0.01"), 0);
  ASSERT_EQ(line(kLearnAndRun, "SUBROUTINE/END;"), 0);
  for (const auto& c : cases) {
    insert(c.head, c.tail);
    std::istringstream learned(c.learned);
    for (std::string text; std::getline(learned, text);) ASSERT_EQ(line(kLearnLine, text), 0);
    ASSERT_EQ(bBuildAscii("test"), 0);
    EXPECT_EQ(packed(), c.head + "V=9\n" + c.learned + c.restated + c.tail);
  }
}

TEST_F(LevelText, AFeatureBehindWhatIsInsertedKeepsItsWorkPlane) {
  const std::string side = "Q=DISTANCE/PLANE;ORIGIN,ORIGIN,YZ_PLANE\n",
                    circle = "H=GEOM/CIRCLE;,INNER,4\nDONE/;\n";
  const std::string named = "H=GEOM/CIRCLE;ZX_PLANE,INNER,4\nDONE/;\n";
  const std::string head = "S=GEOM/CIRCLE;ZX_PLANE,INNER,4\nDONE/;\n",
                    restated = "REPORT/STD_PLANE;ZX_PLANE\n";
  const struct {
    std::string head, learned, tail, joined_tail;
  } cases[] = {
      {head, side, "A=1\n" + circle + circle, "A=1\n" + named + circle},
      {"A=1\n", side, circle, "H=GEOM/CIRCLE;XY_PLANE,INNER,4\nDONE/;\n"},
      {head, "A=1\n", circle, circle},
      {head, side, "T=GEOM/PLANE;\nDONE/;\n" + circle, "T=GEOM/PLANE;\nDONE/;\n" + circle},
      {head, side, "EXEC/SUBROUTINE;SUB\n" + circle, restated + "EXEC/SUBROUTINE;SUB\n" + circle},
      {head, side, "BRANCH/TEST;1,EQ,1,H\n" + circle + circle,
       restated + "BRANCH/TEST;1,EQ,1,H\n" + named + named},
      {head, side, "P=GEOM/POINT;POLAR\nDONE/;\n", "P=GEOM/POINT;POLAR,ZX_PLANE\nDONE/;\n"},
      {head, side, "REPORT/FEATURE;S,U,,SCREEN\n", restated + "REPORT/FEATURE;S,U,,SCREEN\n"},
      {restated + "S=GEOM/CIRCLE;,INNER,4\nDONE/;\n", "Q=DISTANCE/PLANE;ORIGIN,ORIGIN,XY_PLANE\n",
       "REPORT/FEATURE;S,U,,SCREEN\n", "REPORT/FEATURE;S,U,,SCREEN\n"},
      {head, side, "MACRO/START;\n" + circle, "MACRO/START;\n" + circle},
      {head + "MACRO/START;\n", side, circle, named},
      {head, side, "P=GEOM/POINT;VECTOR,YZ_PLANE\nDONE/;\n" + circle,
       "P=GEOM/POINT;VECTOR,YZ_PLANE\nDONE/;\n" + circle},
      {head, side, "P=GEOM/POINT;VECTOR,LINE\nDONE/;\n" + circle,
       "P=GEOM/POINT;VECTOR,LINE\nDONE/;\n" + named},
  };
  for (const auto& c : cases) {
    insert(c.head, c.tail);
    ASSERT_EQ(line(kLearnLine, c.learned), 0);
    ASSERT_EQ(bBuildAscii("test"), 0);
    EXPECT_EQ(packed(), c.head + "V=9\n" + c.learned + c.joined_tail);
  }
}

TEST_F(LevelText, NewFeaturesAreNamedUnlikeThoseBehindThem) {
  const std::string head = "CIR1 = GEOM/CIRCLE;\nDONE/;\n";
  const auto new_name = [] {
    std::string name;
    EXPECT_EQ(GetNewName(38103, name), 0);
    return name;
  };
  ASSERT_EQ(compile(head, kLearnMode), 0);
  ASSERT_EQ(begin_insert(head, "cir2=GEOM/CIRCLE;\nDONE/;\nCIR4=GEOM/CIRCLE;\nDONE/;\n"), 0);
  EXPECT_EQ(new_name(), "CIR3");
  ASSERT_EQ(line(kLearnLine, "CIR3=GEOM/CIRCLE;"), 0);
  EXPECT_EQ(new_name(), "CIR5");
  ASSERT_EQ(line(kLearnLine, "DONE/;"), 0);
  ASSERT_EQ(bBuildAscii("test"), 0);
  EXPECT_EQ(new_name(), "CIR5");
  ASSERT_EQ(compile(head, kLearnMode), 0);
  EXPECT_EQ(new_name(), "CIR2");
}

TEST_F(LevelText, AFullDiskChangesNothing) {
  const std::string tail = "! " + std::string(150, 't') + "\n", whole = "A=1\n" + tail;
  ASSERT_EQ(compile(whole, kLearnMode), 0);
  for (const rlim_t room : {2, 100, 170}) {  // for neither, for the head, for both but not stored
    const FullDisk full(room);
    EXPECT_LT(begin_insert("A=1\n", tail), 0) << room;
    EXPECT_FALSE(binsert_on());
  }
  std::string stored;
  ASSERT_EQ(lines_before_end(stored), 0);
  EXPECT_THAT(stored, testing::EndsWith(tail));

  insert("A=1\n", tail);
  for (const rlim_t room : {100, 250}) {
    const FullDisk full(room);
    EXPECT_LT(bBuildAscii("test"), 0) << room;
    EXPECT_TRUE(binsert_on());
    EXPECT_THAT(tree.read(kText), testing::EndsWith(tail));
  }
  ASSERT_EQ(line(kLearnLine, "W=8"), 0);
  ASSERT_EQ(write_learned_levels(), 0);
  EXPECT_EQ(packed(), "A=1\nV=9\nW=8\n!" + std::string(150, 't') + "\nENDOF/PROGRAM;\n");
}

// The copy on which insert mode works has lost its end: all, the inserted line, or a part of that.
// Or the tail hasn't reached the disk.
TEST_F(LevelText, APowerCutInInsertModeTakesNoLineOfTheProgram) {
  constexpr const char *kCopy = "/u/tmp/Dhead0.R", *kTail = "/u/tmp/Dtail0";
  const struct {
    const char* file;
    std::size_t lost;
    const char* kept;  // beside the program, when there is something
  } cases[] = {{kCopy, 0, ""},
               {kCopy, 50, "A=1\n"},
               {kCopy, 124, "A=1\n"},
               {kCopy, 300, ""},
               {kTail, 300, "A=1\nV=9\n"}};
  for (const auto& [file, lost, kept] : cases) {
    SCOPED_TRACE(file + std::to_string(lost));
    tree.write(kText, "A=1\nB=2\nENDOF/PROGRAM;\n");
    if (fork() == 0) {
      insert("A=1\n", "B=2\nENDOF/PROGRAM;\n");
      _exit(0);
    }
    wait(nullptr);
    const std::string bytes = tree.read(file);
    ASSERT_EQ(tree.read(kCopy).size(), kFirstCommand + 2 * 124u);
    tree.write(file, bytes.substr(0, bytes.size() - std::min(lost, bytes.size())));
    std::vector<LostLines> found;
    ASSERT_EQ(recover(found), 0);
    EXPECT_EQ(packed(), lost ? "A=1\nB=2\nENDOF/PROGRAM;\n" : "A=1\nV=9\nB=2\nENDOF/PROGRAM;\n");
    const std::string& kept_in = found.at(0).kept_in;
    EXPECT_EQ(kept_in.empty() ? "" : packed(kept_in.c_str()), kept);
    EXPECT_EQ(kept_in.empty(), !*kept);
    EXPECT_FALSE(tree.exists(kCopy));
  }
}

// The part was deleted, say, and restored with the times that its files had in the archive.
TEST_F(LevelText, ATextThatWasRestoredAfterAKillStaysHoweverOldItIs) {
  if (fork() == 0) {
    insert("A=1\n", "B=2\n");
    _exit(0);
  }
  wait(nullptr);
  const std::string restored = "C=3\n";
  tree.write(kText, restored);
  std::filesystem::last_write_time(tree(kText),
                                   std::filesystem::file_time_type::clock::now() - 24h);
  std::vector<LostLines> found;
  ASSERT_EQ(recover(found), 0);
  EXPECT_EQ(tree.read(kText), restored);
  const std::string mark = std::string(kText) + ".insert";
  tree.write(mark, "of a sitting that has long been recovered\n");
  EXPECT_EQ(recover(found), 0);
  EXPECT_FALSE(tree.exists(mark));
  EXPECT_EQ(packed(found.at(0).kept_in.c_str()), "A=1\nV=9\nB=2\nENDOF/PROGRAM;\n");
}

TEST_F(LevelText, WhatAKilledInsertionHasLearnedFollowsItsPart) {
  namespace fs = std::filesystem;
  const fs::path parts = tree("/u/qt7/part");
  const std::string former = "A=1\nB=2\n";
  tree.write("/u/qt7/part/TWIN/program/P", former);
  if (fork() == 0) {
    insert("A=1\n", "B=2\n");
    _exit(0);
  }
  wait(nullptr);
  fs::copy(parts / "P", parts / "COPY", fs::copy_options::recursive);
  fs::rename(parts / "P", parts / "RENAMED");
  fs::create_directories(parts / "P/program");  // another part of that name
  std::vector<LostLines> found;
  EXPECT_EQ(recover(found), 0);
  for (const std::string part : {"COPY", "RENAMED"}) {
    EXPECT_EQ(packed(("/u/qt7/part/" + part + "/program/P").c_str()),
              "A=1\nV=9\nB=2\nENDOF/PROGRAM;\n");
    EXPECT_FALSE(tree.exists("/u/qt7/part/" + part + "/program/P.insert"));
  }
  EXPECT_EQ(tree.read("/u/qt7/part/TWIN/program/P"), former);
  EXPECT_TRUE(fs::is_empty(parts / "P/program"));
}

TEST_F(LevelText, ASubroutineRunsItsTailHoweverItWasLeft) {
  const std::function<void()> ways_out[] = {[] { line(kLearnAndRun, "SUBROUTINE/END;"); },
                                            [] { CloseSub(2); },
                                            [] { EXPECT_EQ(write_learned_levels(), 0); }};
  fakes().DoFileConfirm = [](auto...) { return 0; };
  for (const auto& leave : ways_out) {
    ASSERT_EQ(compile("! main\n", kLearnMode), 0);
    ASSERT_EQ(line(kLearnAndRun, "SUB = SUBROUTINE/START;"), 0);
    ASSERT_EQ(begin_insert("SUB=SUBROUTINE/START;\n", "V=V+1\nSUBROUTINE/END;\n"), 0);
    EXPECT_TRUE(tree.exists("/u/tmp/Dtail1"));
    ASSERT_EQ(line(kLearnLine, "UNITS/INCH;"), 0);
    ASSERT_EQ(line(kLearnLine, "V=9"), 0);
    leave();
    ASSERT_EQ(SubLevel, 0);
    EXPECT_EQ(packed(kSubroutine),
              "SUB=SUBROUTINE/START;\nUNITS/INCH;\nV=9\nUNITS/MM;\nV=V+1\nSUBROUTINE/END;\n")
        << "the tail counts in its caller's units";
    screen.clear();
    ASSERT_EQ(compile("EXEC/SUBROUTINE; SUB\nFILE/WRITE; SCREEN, \"%d\", V\n"), 0);
    ASSERT_EQ(execute(), 0);
    EXPECT_EQ(screen, "10");
  }
}

// Before, its callers ran the lines that were there, up to the missing end.
TEST_F(LevelText, ASubroutineThatIsKilledWhileItIsLearnedAgainCanBeCalled) {
  const auto text = [](const std::string& line) {
    return "SUB=SUBROUTINE/START;\n" + line + "SUBROUTINE/END;\n";
  };
  const std::string stored = std::string(kSubroutine) + ".R";
  const auto cut = [&] { tree.write(stored, tree.read(stored).substr(0, kFirstCommand + 200)); };
  const auto learn = [] { line(kLearnLine, "V=2"); };
  const auto insert_there = [&] {
    learn();
    EXPECT_EQ(begin_insert("SUB=SUBROUTINE/START;\nV=2\n", "W=1\n"), 0);
    line(kLearnLine, "V=5");
  };
  const struct {
    std::function<void()> learn, meanwhile;
    const char* runs;
    std::string kept;  // beside the subroutine's text
    bool is_told;
  } cases[] = {{learn, [] {}, "2", text("V=1\n"), true},
               {[] {}, [] {}, "1", "", false},
               {learn, [&] { tree.write(kSubroutine, text("V=3\n")); }, "3", text("V=2\n"), true},
               {learn, cut, "1", "", true},
               {insert_there, [] {}, "5", text("V=1\n"), true},
               // before its text was written
               {[&] { learn(), line(kLearnLine, "SUBROUTINE/END;"); }, [] {}, "2", "", false}};
  // As the command buffer does: its handler opens the level into which it is written.
  const auto start_subroutine = [] {
    for (const int request : {kRunLine, kLearnLine}) line(request, "SUB=SUBROUTINE/START;");
  };
  fakes().DoFileConfirm = [](auto...) { return 0; };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    if (fork() == 0) {
      compile("! main\n", kLearnMode);
      start_subroutine();
      for (const char* learned : {"V=1", "SUBROUTINE/END;"}) line(kLearnAndRun, learned);
      start_subroutine();
      c.learn();
      _exit(0);
    }
    wait(nullptr);
    c.meanwhile();
    const auto full_disk = [](const LostLines&) { return kErrWrite; };
    EXPECT_EQ(recover_lost_levels(full_disk), c.is_told ? kErrWrite : 0);
    std::vector<LostLines> found;
    ASSERT_EQ(recover(found), 0);
    EXPECT_EQ(found.size(), c.is_told ? 1 : 0);
    EXPECT_FALSE(tree.exists(std::string(kSubroutine) + ".002"));
    const std::string kept = std::string(kSubroutine) + ".001";
    EXPECT_EQ(packed(kept.c_str()), c.kept);
    std::filesystem::remove(tree(kept));
    screen.clear();
    ASSERT_EQ(compile("EXEC/SUBROUTINE; SUB\nFILE/WRITE; SCREEN, \"%d\", V\n"), 0);
    ASSERT_EQ(execute(), 0);
    EXPECT_EQ(screen, c.runs);
    EXPECT_FALSE(tree.exists("/u/tmp/Dlearn1"));
    EXPECT_THAT(packed(kSubroutine), HasSubstr(std::string("V=") + c.runs));
  }
}

// Its stored program is gone already when that is emptied.
TEST_F(LevelText, ASubroutineOutlivesAKillBeforeAnythingIsLearned) {
  const std::string stored = std::string(kSubroutine) + ".R";
  if (fork() == 0) {
    fakes().DoFileConfirm = [](auto...) -> int { _exit(0); };
    compile("! main\n", kLearnMode);
    for (const char* learned :
         {"SUB=SUBROUTINE/START;", "SUBROUTINE/END;", "SUB=SUBROUTINE/START;"})
      line(kLearnAndRun, learned);
  }
  wait(nullptr);
  std::filesystem::remove(tree(stored));
  const std::string text = tree.read(kSubroutine);
  std::vector<LostLines> found;
  tree.write(kSubroutine, "NOSUCH/LINE;\n");
  EXPECT_EQ(recover(found), 0) << "no part is refused";
  tree.write(kSubroutine, text);
  EXPECT_EQ(recover(found), 0);
  EXPECT_TRUE(tree.exists(stored));
  EXPECT_TRUE(found.empty());
}

TEST_F(LevelText, AppendedCommandsStandWhereTheRunComesBy) {
  const struct {
    const char *before, *behind;
  } cases[] = {
      {"A=1\n", "ENDOF/PROGRAM;\n"},
      {"BRANCH/TEST;1,EQ,2,FIN\n", "FIN=ENDOF/PROGRAM;\n"},
      {"", "FIN=ENDOF/PROGRAM;\n"},
      {"GOTO/;R\nBACK=1\n", "ENDOF/PROGRAM;\nR=2\nGOTO/;BACK\nENDOF/PROGRAM;\n"},
      {"A=1\n", "GOTO/;FIN\nR=2\nFIN=ENDOF/PROGRAM;\n"},
      {"GOTO/;MAIN\nBAD=ENDOF/PROGRAM;\nMAIN=1\n", "ENDOF/PROGRAM;\n"},
  };
  for (const auto& [before, behind] : cases) {
    const std::string learned = "FILE/WRITE;SCREEN,\"new\"\n";
    ASSERT_EQ(compile(before + std::string(behind), kAppendMode), 0) << before;
    ASSERT_EQ(insert_before_end(), 0);
    ASSERT_EQ(line(kLearnLine, learned), 0);
    ASSERT_EQ(write_learned_levels(), 0);
    EXPECT_EQ(packed(), before + learned + behind);
    screen.clear();
    ASSERT_EQ(compile(tree.read(kText)), 0);
    EXPECT_EQ(execute(), 0);
    EXPECT_EQ(screen, "new") << before;
  }
}

TEST_F(LevelText, LeavingKeepsWhatAnEditorWrote) {
  ASSERT_EQ(compile("A=1\n", kAppendMode), 0);
  tree.write(kText, "A=2\n");
  const auto stored = tree(std::string(kText) + ".R");
  last_write_time(stored, last_write_time(stored) - std::chrono::seconds(1));
  ASSERT_EQ(write_learned_levels(), 0);
  EXPECT_EQ(tree.read(kText), "A=2\n");
}

}  // namespace
}  // namespace qt7::test
