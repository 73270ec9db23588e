// However learning ends, neither what was learned nor the part's former text is lost.
#include <csignal>

#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::EndsWith;

class KeptSitting : public LearnSitting {
 protected:
  static constexpr const char* kFormer = "OLD = 1\n";
  const std::string kept = std::string(kText) + ".001";

  void terminate() {
    send(pass_through(program, kTerminateProgram));
    EXPECT_EQ(next_state(), kIsIdle);
  }
  void end_by(int signal) {
    kill(program, signal);
    EXPECT_TRUE(wait_for([&] { return ended(program); }));
  }
  void kill_and_start_again(const std::function<void()>& meanwhile = [] {}) {
    end_by(SIGKILL);
    EXPECT_EQ(next(kStartMeasuring).status, kProgramEnded);
    meanwhile();
    program = ask(start_request(kAtADesk, kVarel)).other_pid;
    EXPECT_EQ(next_state(), kIsIdle);
  }
  void execute_stored() {
    ServerMessage message = pass_through(program, kExecuteProgram);
    auto data = message.get<PassThroughData>();
    data.process_part = 3;  // compile and execute
    message.set(data);
    send(message);
  }
};

TEST_F(KeptSitting, ATerminateRequestWritesWhatWasLearned) {
  write_macro("LEARN.MAC", "START = 0\n");
  learn_at_desk();
  terminate();
  EXPECT_EQ(tree.read(kText), kFormer) << "nothing was learned";
  EXPECT_FALSE(tree.exists(kept));

  begin_learning();
  learn("A = 1");
  terminate();
  EXPECT_THAT(learned_text(), EndsWith("START = 0\nA = 1\nENDOF/PROGRAM;\n"));
  run_learned();
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(kept), kFormer);
}

TEST_F(KeptSitting, ATerminateRequestDropsOnlyTheOpenFeature) {
  set_setting(setting::kMoveMode, 0);  // by hand
  set_setting(setting::kDccMode, 0);
  set_setting(setting::kMoreHitsInLearn, 0);
  write_macro("LEARN.MAC", "P1 = MACRO/POINT;\nP2 = MACRO/POINT;\nC3 = MACRO/CIRCLE;\n");
  learn_at_machine();
  const std::string top = "20 20 5  0 0 -1";
  for (int feature = 1; feature <= 3; ++feature) await_hits(0), touch(top);
  await("measure", "1 of 4");
  terminate();
  EXPECT_THAT(learned_text(), testing::ContainsRegex("P1 = GEOM/POINT.*P2 = GEOM/POINT[^=]*$"));
  EXPECT_THAT(learned_text(), EndsWith("HITS; 1\nDONE/;\nENDOF/PROGRAM;\n"));
  run_learned();
  for (int feature = 1; feature <= 2; ++feature) await("MeasureScreen"), touch(top);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(kept), kFormer);
}

TEST_F(KeptSitting, ASignalKeepsTheFeaturesThatAMacroHasFinished) {
  const auto point = [](const std::string& name) {
    return name + " = GEOM/POINT;\nRECALL/FEATURE; P0\n";
  };
  write_macro("LEARN.MAC", "#INPUT\n#ENDINPUT\nP0 = DEFINE/POINT; 1, 2, 3\n" + point("P1") +
                               "DONE/;\n" + point("P2") + "#INPUT\n#ENDINPUT\nDONE/;\n");
  learn_at_desk();
  press("aOK");
  await("inputscreen");
  end_by(SIGTERM);
  EXPECT_THAT(learned_text(), testing::AllOf(testing::HasSubstr("P1 = GEOM/POINT"),
                                             EndsWith("; P0\nDONE/;\nENDOF/PROGRAM;\n")));
  EXPECT_THAT(learned_text(), testing::Not(testing::HasSubstr("P2")));
  EXPECT_EQ(tree.read(kept), kFormer);
}

TEST_F(KeptSitting, TheFormerTextRunsAfterASittingThatWasKilledAtItsBeginning) {
  learn_at_desk();
  kill_and_start_again([&] { EXPECT_FALSE(tree.exists(kText)); });
  execute_stored();
  EXPECT_EQ(next_state(), kIsExecuting);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(kText), kFormer);
  EXPECT_FALSE(tree.exists(kept));
}

// The disk has only the beginning of the stored program.
TEST_F(KeptSitting, APowerCutTakesOnlyTheLinesThatItHasDamaged) {
  learn_at_desk();
  learn("A = 1"), learn("B = 2");
  key_in("NOSUCH/LINE;"), await("keyboard");  // the last one is stored now
  kill_and_start_again([&] {
    const std::string stored = std::string(kText) + ".R", bytes = tree.read(stored);
    tree.write(stored, bytes.substr(0, bytes.size() - 100));
  });
  execute_stored();
  EXPECT_THAT(await("msge_manage"), testing::HasSubstr("can't be read"));
  press("msgeOK");
  EXPECT_EQ(next_state(), kIsExecuting);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(learned_text(), EndsWith("\nA = 1\nENDOF/PROGRAM;\n"));
  EXPECT_EQ(tree.read(kept), kFormer);
}

TEST_F(KeptSitting, ATextThatCantBeWrittenComesFromTheStoredProgramLater) {
  learn_at_desk();
  learn("FILE/WRITE; SCREEN, \"learned\""), read_written_text();
  std::filesystem::create_directory(tree(kText));  // no text can take its place
  terminate();
  EXPECT_THAT(await("msge_manage"), testing::HasSubstr("could not be written"));
  press("msgeOK");
  std::filesystem::remove(tree(kText));

  written.clear();
  execute_stored();
  await_text("learned");
  EXPECT_EQ(tree.read(kept), kFormer);
}

}  // namespace
}  // namespace qt7::test
