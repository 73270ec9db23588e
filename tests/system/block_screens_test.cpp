// Programs are viewed, entered, edited and continued by blocks, in the real window.
#include <csignal>

#include "tests/support/pictures.h"
#include "tests/system/block_sitting.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

class Blocks : public BlockSitting {
 protected:
  static constexpr const char* kABC = "A=1\nB=2\nC=3\nENDOF/PROGRAM;\n";

  void append_and_run(const std::string& text) {
    append(text);
    press("xappendRESTART"), reply("[0]", "msgeOK");
    await("AppendScreen");
  }
  void replace_second_block(const std::string& line) {
    edit_blocks();
    EXPECT_EQ(go_to("2"), "2");
    command("bICON2");
    hands.fill("bEDITA", line);
    press("bICON1"), reply("Take it?", "msgeOK"), editor();
  }
  void insert_behind_first_block() {
    edit_blocks();
    EXPECT_EQ(command("bARROW0"), "1");
    press("bINSERT");
    await("AppendScreen");
    picture("insert-question");
    press("xappendCONTINUE");
    await("ContinueLearn");
  }
  void learn_behind_first_block() {
    append(kABC);
    insert_behind_first_block();
    learn("V=9");
  }
  // The answer to the append screen goes on at the end.
  void end_insertion() {
    press_until_seen("keyINSERT", "bOK");
    editor();
    press("bOK"), reply("Quit Editor?", "msgeOK");
    answer("AppendScreen", "xappendCONTINUE");
  }
  std::string packed() {
    std::string text = tree.read(kText);
    std::erase(text, ' ');
    return text;
  }
};

TEST_F(Blocks, CommandsAreInsertedScreenshot) {
  learn_behind_first_block();
  picture("insert-mode");
  EXPECT_TRUE(hands.sees("keyINSERT"));
  end_learning();
  EXPECT_EQ(packed(), "A=1\nV=9\nB=2\nC=3\nENDOF/PROGRAM;\n");
}

TEST_F(Blocks, TheInsertButtonJoinsTheTailAndOpensTheEditor) {
  learn_behind_first_block();
  press_until_seen("keyINSERT", "bOK");
  editor();
  EXPECT_EQ(command("bARROW5"), "4");
  press("bOK"), reply("Quit Editor?", "msgeOK");
  answer("AppendScreen", "xappendCONTINUE");
  await("ContinueLearn");
  EXPECT_FALSE(hands.sees("keyINSERT"));
  learn("W=8");
  end_learning();
  EXPECT_EQ(packed(), "A=1\nV=9\nB=2\nC=3\nW=8\nENDOF/PROGRAM;\n");
}

TEST_F(Blocks, BehindAnInsertionLearningCountsAsTheProgramDoes) {
  append("UNITS/MM;\nB=DEFINE/POINT; 1, 0, 0\nENDOF/PROGRAM;\n");
  insert_behind_first_block();
  learn("UNITS/INCH;");
  learn("C = DEFINE/POINT; 1, 0, 0");
  end_insertion();
  await("ContinueLearn");
  learn("FILE/WRITE; SCREEN, \"%.3f\", C.X");
  EXPECT_EQ(read_written_text(), "25.400");
  EXPECT_THAT(end_learning(), HasSubstr("0, 0\nUNITS/MM;\nB = "));
}

TEST_F(Blocks, AnInsertionIsJudgedByTheLinesInFrontOfItAlone) {
  append(
      "REPORT/GLOBAL; SCREEN, , , , D, , TOLERANCE\n"
      "UNITS/INCH;\nREPORT/NOMINAL; D, 7, 5, -5\nENDOF/PROGRAM;\n");
  press("xappendCONTINUE");  // all that is in force now
  await("ContinueLearn");
  key_in("EXEC/PROGRAM;"), await("AppendScreen");
  insert_behind_first_block();
  learn("C = DEFINE/CIRCLE; 0, 0, 0, 0, 0, 1, 8, INNER");
  press_until_seen("keyKEY", "keyIN", false);
  has_keyboard = false;
  choose(kReporting, "RP_FEATURE", "aOK");
  await("inputscreen"), press("aOK");
  EXPECT_THAT(await("res_entry"), testing::ContainsRegex("D +8.000 +0.000 +0.000 +0.000"));
  press("resOK");
  await_sight("resOK", false);
  end_learning();
}

TEST_F(Blocks, AnInsertionInFrontOfTheAlignmentCountsInTheMachinesCoordinates) {
  append("A = 1\nEND = ENDOF/PROGRAM;\n");
  press("xappendCONTINUE");
  await("ContinueLearn");
  learn("B = 1"), learn("ALIGN/MOVE; 10, 0, 0");
  key_in("EXEC/PROGRAM;"), await("AppendScreen");
  insert_behind_first_block();
  learn("P = DEFINE/POINT; 1, 0, 0");
  end_insertion();
  await("ContinueLearn");
  learn("FILE/WRITE; SCREEN, \"%.3f\", P.X");
  EXPECT_EQ(read_written_text(), "-9.000") << "the alignment holds again behind it";
  end_learning();

  append("A = 1\nB = 2\nALIGN/MOVE; 10, 0, 0\nEND = ENDOF/PROGRAM;\n");
  has_keyboard = false;
  insert_behind_first_block();
  learn("P = DEFINE/POINT; 1, 0, 0");
  end_insertion();
  reply("only when it has run", "msgeESC");
}

TEST_F(Blocks, AnInsertionInFrontOfASubroutinesAlignmentCountsInItsCallersCoordinates) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  append("ALIGN/MOVE; 5, 0, 0\nENDOF/PROGRAM;\n");
  press("xappendRESTART"), reply("[0]", "msgeOK");
  answer("AppendScreen", "xappendCONTINUE");
  await("ContinueLearn");
  learn("SUB = SUBROUTINE/START;"), learn("A = 1"), learn("ALIGN/MOVE; 10, 0, 0");
  key_in("EXEC/PROGRAM;"), await("AppendScreen");
  edit_blocks();
  EXPECT_EQ(go_to("2"), "2");
  press("bINSERT");
  answer("AppendScreen", "xappendCONTINUE");
  await("ContinueLearn");
  learn("P = DEFINE/POINT; 1, 0, 0");
  end_insertion();
  await("ContinueLearn");
  learn("FILE/WRITE; SCREEN, \"%g\", P.X");
  EXPECT_EQ(read_written_text(), "-9");
  learn("ALIGN/OFF;");
  learn("FILE/WRITE; SCREEN, \"%g\", P.X");
  EXPECT_EQ(read_written_text(), "6");
}

TEST_F(Blocks, AnInsertionBetweenTipAndAlignmentLeavesBothToTheProgram) {
  append_and_run(
      "PROBE/DIAMETER; 4\nQUALIFY/DIAMETER; TIP1, 6\nA = 1\nALIGN/MOVE; 10, 0, 0\n"
      "ENDOF/PROGRAM;\n");
  edit_blocks();
  EXPECT_EQ(go_to("3"), "3");
  press("bINSERT");
  answer("AppendScreen", "xappendCONTINUE");
  reply("Learn all the same?", "msgeOK");
  await("ContinueLearn");
  learn("P = DEFINE/POINT; 1, 0, 0");
  learn("FILE/WRITE; SCREEN, \"%g\", PROBE.D");
  EXPECT_EQ(read_written_text(), "6");
  end_insertion();
  await("ContinueLearn");
  learn("FILE/WRITE; SCREEN, \"%g %g\", PROBE.D, P.X");
  EXPECT_EQ(read_written_text(), "6 -9");
  end_learning();
}

TEST_F(Blocks, AnInsertionBetweenTwoDiametersHasTheFirst) {
  append_and_run("PROBE/DIAMETER; 5\nALIGN/MOVE; 10, 0, 0\nPROBE/DIAMETER; 7\nENDOF/PROGRAM;\n");
  edit_blocks();
  EXPECT_EQ(go_to("2"), "2");
  press("bINSERT");
  answer("AppendScreen", "xappendCONTINUE");
  reply("Learn all the same?", "msgeOK");
  await("ContinueLearn");
  learn("FILE/WRITE; SCREEN, \"%g\", PROBE.D");
  EXPECT_EQ(read_written_text(), "5");
  end_learning();
}

TEST_F(Blocks, AnAlignmentThatWasChangedBeforeAnInsertionHasNotRun) {
  append_and_run("A = 1\nALIGN/MOVE; 10, 0, 0\nENDOF/PROGRAM;\n");
  replace_second_block("ALIGN/MOVE; 20, 0, 0");
  EXPECT_EQ(go_to("1"), "1");
  press("bINSERT");
  answer("AppendScreen", "xappendCONTINUE");
  await("ContinueLearn");
  learn("P = DEFINE/POINT; 1, 0, 0");
  end_insertion();
  reply("only when it has run", "msgeESC");
}

TEST_F(Blocks, AValueThatTheAlignmentUsesIsNotChangedInFrontOfItWithoutAWord) {
  append_and_run("A = 10\nB = 2\nALIGN/MOVE; A, 0, 0\nUNITS/MM;\nENDOF/PROGRAM;\n");
  insert_behind_first_block();
  learn("C = 20");
  end_insertion();
  await("ContinueLearn");
  key_in("EXEC/PROGRAM;"), await("AppendScreen");
  insert_behind_first_block();
  learn("A = 20");
  end_insertion();
  reply("only when it has run", "msgeESC");
}

TEST_F(Blocks, AnAlignmentThatWasEditedInFrontOfAnotherSettingHasNotRun) {
  append_and_run("A = 1\nALIGN/MOVE; 10, 0, 0\nUNITS/MM;\nENDOF/PROGRAM;\n");
  replace_second_block("ALIGN/MOVE; 20, 0, 0");
  press("bOK"), reply("Save Changes", "msgeOK");
  answer("AppendScreen", "xappendCONTINUE");
  reply("only when it has run", "msgeESC");
}

TEST_F(Blocks, AfterAnEditInFrontOfTheAlignmentAllButAMoveHasToRun) {
  for (const bool is_move : {true, false}) {
    const std::string line = is_move ? "MOVE/PROBE; 1, 2, " : "A = ";
    append_and_run("A = 1\n" + line + "10\nALIGN/MOVE; A, 0, 0\nENDOF/PROGRAM;\n");
    replace_second_block(line + "20");
    press("bOK"), reply("Save Changes", "msgeOK");
    answer("AppendScreen", "xappendCONTINUE");
    is_move ? void(await("ContinueLearn")) : reply("only when it has run", "msgeESC");
    send(pass_through(program, kTerminateProgram));
    EXPECT_EQ(next_state(), kIsIdle);
  }
}

TEST_F(Blocks, AJumpBehindTheEndCountsInTheUnitsOfItsLine) {
  append(
      "UNITS/MM;\nA = DEFINE/POINT; 1, 0, 0\nUNITS/INCH;\n"
      "FILE/WRITE; SCREEN, \"%g \", A.X\nENDOF/PROGRAM;\n");
  press("xappendRESTART"), reply("[0]", "msgeOK");
  answer("AppendScreen", "xappendJUMP2LINE");
  await("jump2line_entry");
  hands.press_at("xjumpLIST", 10, 30);
  press("xjumpOK"), reply(" 2?", "msgeOK");
  await("AppendScreen");
  EXPECT_THAT(written, HasSubstr("0.0393701 0.0393701"));
}

TEST_F(Blocks, ARunDuringAnInsertionMayHaveAlignedAnotherPart) {
  append_and_run("A = 1\nALIGN/MOVE; 10, 0, 0\nB = 2\nENDOF/PROGRAM;\n");
  edit_blocks(), go_to("2");
  press("bINSERT");
  answer("AppendScreen", "xappendJUMP2LINE");
  await("jump2line_entry");
  hands.press_at("xjumpLIST", 10, 10);
  press("xjumpOK"), reply("tip stay", "msgeOK");
  answer("AppendScreen", "xappendCONTINUE");
  reply("Learn all the same?", "msgeOK");  // the alignment was moved again
  await("ContinueLearn");
  learn("C = 3");
  end_insertion();
  reply("only when it has run", "msgeESC");
}

TEST_F(Blocks, ATerminateRequestJoinsTheTail) {
  learn_behind_first_block();
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(packed(), "A=1\nV=9\nB=2\nC=3\nENDOF/PROGRAM;\n");
}

TEST_F(Blocks, AKillLeavesTheOldProgramWhole) {
  learn_behind_first_block();
  kill(program, SIGKILL);
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  run("progdump");
  EXPECT_THAT(packed(), testing::StartsWith("A=1\nB=2\nC=3\n"));
}

TEST_F(Blocks, TheEditorKeepsItsChangesUntilTheyAreWrittenScreenshot) {
  const std::string large = "TOP=GEOM/PLANE;\n" + std::string(220, '\n') + "DONE/;\n";
  std::string comments;
  while (comments.size() < 33000) comments += "!" + std::string(99, 'c') + "\n";
  append(comments + large + "B=2\nC=3\nENDOF/PROGRAM;\n");
  edit_blocks();
  EXPECT_FALSE(hands.sees("bPAST"));
  EXPECT_EQ(go_to("99"), "3");
  EXPECT_EQ(go_to("two"), "3");
  EXPECT_EQ(command("bCUT"), "2");
  EXPECT_EQ(command("bICON1"), "1");
  EXPECT_EQ(command("bPAST"), "2");
  EXPECT_EQ(command("bPAST"), "3");
  command("bICON2");
  hands.fill("bEDITA", "D=4");
  picture("block-editor");
  press("bICON1"), reply("Take it?", "msgeESC");
  EXPECT_EQ(editor(), "3");
  press("bOK"), reply("Take it?", "msgeOK");

  const std::string before = tree.read(kText), aside = tree(kText).string() + ".aside";
  std::filesystem::rename(tree(kText), aside);
  std::filesystem::create_symlink("/dev/full", tree(kText));
  reply("Save Changes", "msgeOK"), reply("can't be written", "msgeOK"), editor();
  std::filesystem::rename(aside, tree(kText));
  press("bOK"), reply("Save Changes", "msgeOK");
  await("AppendScreen");
  EXPECT_EQ(packed(), comments + large + "C=3\nD=4\nB=2\n");
}

TEST_F(Blocks, ALongTextIsEdited) {
  std::string comments;
  while (comments.size() < 60000) comments += "!" + std::string(98, 'c') + "\n";
  append(comments + "A=1\n");
  edit_blocks();
  command("bICON2");
  hands.strike_key("bEDITA", "exclam");
  command("bEDITASAVE");
  EXPECT_FALSE(hands.sees("bEDITA"));
  press("bOK"), reply("Save Changes", "msgeOK");
  await("AppendScreen");
  EXPECT_EQ(packed(), "!" + comments + "A=1\n");
}

TEST_F(Blocks, ARunIsViewedAndGoesOnAtABlockScreenshot) {
  const auto writes = [](const char* icon, const std::string& label) {
    return "MACRO/START; " + (icon + (", B, " + label)) + "\nFILE/WRITE; SCREEN, \"" + label +
           "\"\nMACRO/END;\n";
  };
  execute(writes("G_PLANE.ICN", "TOP") + "V=NOSUCH\n" + writes("G_CIRCLE.ICN", "BORE") +
          writes("G_SLOT.ICN", "SLOT") +
          "PROGRAM/PAUSE; \"last\"\nREPORT/STD_PLANE; XY_PLANE\nENDOF/PROGRAM;\n");
  next_state();
  answer("ErrorRecScreen", "xVIEW");
  await_sight("bMOVE");
  picture("block-view");
  press("bMOVE");
  press_until_seen("xerrJUMP2BLOCK", "jumpFORM/bESC");
  EXPECT_EQ(await("jump2block"), "2");
  press("bjICON4");
  EXPECT_EQ(await("jump2block"), "4");
  picture("block-jump");
  press("jumpFORM/bOK"), reply("Go on", "msgeOK");
  await("PauseScreen");
  EXPECT_EQ(written, "TOPSLOT");
  await_sight("bMOVE", false);  // nothing covers the question of the pause
  send(pass_through(program, kTerminateProgram));
}

}  // namespace
}  // namespace qt7::test
