// A sitting in learn mode: the test is the operator who keys in, presses buttons and touches the
// part by hand, and afterwards reads and runs the program that was learned.
#pragma once
#include <gmock/gmock.h>

#include "qt7/foundation/run_flags.h"
#include "tests/system/learner.h"
#include "tests/system/machine_in_window.h"

namespace qt7::test {

class LearnSitting : public MachineInWindow, public Learner {
 protected:
  static constexpr int32_t kAtADesk = 0x2;

  LearnSitting() : Learner(tree, hands, *this, [this](const auto& what) { at_machine(what); }) {}

  // Before the window starts.
  void write_macro(const std::string& name, const std::string& text) {
    std::filesystem::create_directories(tree("/u/qt7/usr_data/macro/english"));
    tree.write("/u/qt7/usr_data/macro/english/" + name, text);
  }

  void learn_at_machine(const std::string& part = kPlate, std::vector<std::string> options = {}) {
    start_with_part(part, "", std::move(options));
    begin_learning();
  }
  void learn_at_desk() {
    start_window(kAtADesk);
    begin_learning();
  }
  void begin_learning() {
    request_learning();
    await("learn_entry");
  }
  // append: behind the stored program, else in its place.
  void request_learning(const std::string& stored = "OLD = 1\n", bool append = false) {
    EXPECT_EQ(sim::store_program("PLATE", stored), 0);
    ServerMessage message = pass_through(program, kLearnPart);
    auto data = message.get<PassThroughData>();
    data.process_part = 3;  // compile and execute, as the operator shell asks
    if (append) data.process_part |= kAppendToPart;
    message.set(data);
    send(message);
    EXPECT_EQ(next_state(), kIsLearning);
  }

  // Most tests measure with the ball of the settings.
  bool answers(const JournalEntry& question) override {
    if (!measures_without_tip || question.text.find("No tip is selected") == std::string::npos)
      return false;
    press("msgeOK");
    return true;
  }
  bool measures_without_tip = true;

  // The program's text, with single blanks and without empty lines.
  std::string end_learning() {
    key_in("ENDOF/PROGRAM;");
    ServerMessage ended;
    EXPECT_TRUE(wait_for([&] {
      JournalEntry asked;
      const bool is_inside =  // as tests that don't care leave it
          read_journal(asked) && asked.text.find("go through the last feature") != asked.text.npos;
      if (is_inside) press("msgeOK");
      return shell.receive(ended, 100) == 0 && ended.code == kProgramStatus;
    })) << "learning hasn't ended";
    EXPECT_EQ(ended.get<StatusData>().state, kIsIdle);
    has_keyboard = false;
    return learned_text();
  }
  std::string learned_text() { return tidied(tree.read(kText)); }
  void run_learned() { execute(tree.read(kText)); }
  void run_with(const std::string& further_lines) {
    std::string text = tree.read(kText);
    execute(text.insert(text.rfind('\n', text.find("ENDOF")) + 1, further_lines));
  }
};

}  // namespace qt7::test
