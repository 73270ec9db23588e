// However learning ends, neither what was learned nor the part's former text is lost.
#include <csignal>

#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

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
  static void zero_end(std::string& bytes, std::size_t count) {
    std::fill(bytes.end() - static_cast<std::ptrdiff_t>(count), bytes.end(), '\0');
  }
  void damage_stored(const std::function<void(std::string&)>& damage) {
    const std::string path = std::string(kText) + ".R";
    std::string bytes = tree.read(path);
    damage(bytes);
    tree.write(path, bytes);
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
  EXPECT_THAT(learned_text(),
              AllOf(HasSubstr("P1 = GEOM/POINT"), EndsWith("; P0\nDONE/;\nENDOF/PROGRAM;\n")));
  EXPECT_THAT(learned_text(), testing::Not(HasSubstr("P2")));
  EXPECT_EQ(tree.read(kept), kFormer);
}

TEST_F(KeptSitting, TheFormerTextRunsAfterASittingThatWasKilledAtItsBeginning) {
  const std::string note = std::string(kText) + ".sitting";
  start_window(kAtADesk);
  for (const std::string named : {"PLATE", "OTHER"}) {  // the part was copied from that one
    begin_learning();
    kill_and_start_again([&] {
      EXPECT_FALSE(tree.exists(kText));
      std::string text = tree.read(note);
      tree.write(note, text.replace(text.find("PLATE"), named.size(), named));
    });
    execute_stored();
    EXPECT_EQ(next_state(), kIsExecuting);
    EXPECT_EQ(next_state(), kIsIdle);
    EXPECT_EQ(tree.read(kText), kFormer);
    EXPECT_FALSE(tree.exists(kept));
  }
}

// It was put back from a copy, say. What the sitting has learned is neither joined to it nor lost.
TEST_F(KeptSitting, ATextThatWasChangedAfterAKillStays) {
  learn_at_desk();
  learn("A = 1"), learn("B = 2");
  key_in("NOSUCH/LINE;"), await("keyboard");  // the last one is stored now
  kill_and_start_again([&] { tree.write(kText, kFormer); });
  for (const bool again : {false, true}) {
    if (again) kill_and_start_again();  // nobody has read it
    execute_stored();
    EXPECT_THAT(await("msge_manage"), HasSubstr("fit the program's text"));
  }
  press("msgeOK");
  EXPECT_EQ(next_state(), kIsExecuting);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(kText), kFormer);
  EXPECT_THAT(tidied(tree.read(std::string(kText) + ".002")), HasSubstr("A = 1\nB = 2\n"));
  EXPECT_FALSE(tree.exists(std::string(kText) + ".003"));

  tree.write(std::string(kText) + ".sitting", "\n");  // a kill before anything was stored
  execute_stored();
  EXPECT_EQ(next_state(), kIsExecuting);
  EXPECT_EQ(next_state(), kIsIdle);
}

// The record has its size on the disk, but zeros at its end.
TEST_F(KeptSitting, APowerCutTakesOnlyTheLinesThatItHasDamaged) {
  learn_at_desk();
  learn("A = 1"), learn("MOVE/PROBE; 110.123, 120.123, 130.123");
  key_in("NOSUCH/LINE;"), await("keyboard");  // the last one is stored now
  kill_and_start_again([&] { damage_stored([](std::string& bytes) { zero_end(bytes, 35); }); });
  execute_stored();
  EXPECT_THAT(await("msge_manage"), AllOf(HasSubstr("can't be read"), HasSubstr(kept)));
  press("msgeOK");
  EXPECT_EQ(next_state(), kIsExecuting);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(learned_text(), EndsWith("\nA = 1\nENDOF/PROGRAM;\n"));
  EXPECT_EQ(tree.read(kept), kFormer);
}

TEST_F(KeptSitting, APowerCutBeforeAnythingWasLearnedLeavesTheFormerText) {
  write_macro("LEARN.MAC", "START = 0\nREADY = 0\n");
  start_window(kAtADesk);
  const std::function<void(std::string&)> damages[] = {
      [](std::string& bytes) { bytes.resize(bytes.size() - 50); },
      [](std::string& bytes) { zero_end(bytes, bytes.size()); },
      [](std::string& bytes) { bytes.clear(); }};
  for (const auto& damage : damages) {
    begin_learning();
    kill_and_start_again([&] { damage_stored(damage); });
    execute_stored();
    EXPECT_THAT(await("msge_manage"), HasSubstr("from before"));
    kill_and_start_again();  // nobody has read it
    execute_stored();
    EXPECT_THAT(await("msge_manage"), HasSubstr("from before"));
    EXPECT_EQ(next_state(), kIsExecuting);
    press("msgeESC");
    EXPECT_EQ(next_state(), kIsIdle);
    execute_stored();
    await("msge_manage");
    press("msgeOK");
    EXPECT_EQ(next_state(), kIsExecuting);
    EXPECT_EQ(next_state(), kIsIdle);
    EXPECT_EQ(tree.read(kText), kFormer);
    EXPECT_FALSE(tree.exists(kept));
    execute_stored();  // and nobody is asked any more
    EXPECT_EQ(next_state(), kIsExecuting);
    EXPECT_EQ(next_state(), kIsIdle);
  }
}

TEST_F(KeptSitting, ATextThatCantBeWrittenComesFromTheStoredProgramLater) {
  learn_at_desk();
  learn("FILE/WRITE; SCREEN, \"learned\""), read_written_text();
  std::filesystem::create_directory(tree(kText));  // no text can take its place
  terminate();
  EXPECT_THAT(await("msge_manage"), HasSubstr("could not be written"));
  press("msgeOK");
  std::filesystem::remove(tree(kText));

  written.clear();
  execute_stored();
  await_text("learned");
  EXPECT_EQ(tree.read(kept), kFormer);
}

}  // namespace
}  // namespace qt7::test
