// A sitting in learn mode: the test is the operator who keys in, presses buttons and touches the
// part by hand, and afterwards reads and runs the program that was learned.
#pragma once
#include <gmock/gmock.h>

#include <regex>

#include "qt7/foundation/settings.h"
#include "qt7/foundation/settings_file.h"
#include "tests/system/machine_in_window.h"

namespace qt7::test {

class LearnSitting : public MachineInWindow {
 protected:
  static constexpr int32_t kAtADesk = 0x2;

  // These two before the window starts.
  void set_setting(setting::Item item, int32_t value) {
    constexpr const char* kSettings = "/u/qt7/sys_data/files/sysconfed.bin";
    SysConfEntry entry;
    entry.set(value);
    tree.write(kSettings, tree.read(kSettings).replace(item * sizeof entry, sizeof entry,
                                                       entry.bytes, sizeof entry));
  }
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
  void request_learning() {
    EXPECT_EQ(sim::store_program("PLATE", "OLD = 1\n"), 0);
    ServerMessage message = pass_through(program, kLearnPart);
    auto data = message.get<PassThroughData>();
    data.process_part = 3;  // compile and execute, as the operator shell asks
    message.set(data);
    send(message);
    EXPECT_EQ(next_state(), kIsLearning);
  }

  // As `question`, but other questions on the way are passed over.
  std::string await(const std::string& screen, const std::string& with_text = "") {
    JournalEntry entry;
    std::string passed;
    EXPECT_TRUE(wait_for([&] {
      while (read_journal(entry)) {
        if (entry.screen == screen && entry.text.find(with_text) != std::string::npos) return true;
        passed += entry.screen + ": " + entry.text + "\n";
      }
      return false;
    })) << "no question "
        << screen << " with \"" << with_text << "\", but\n"
        << passed;
    return entry.text;
  }
  void await_sight(const char* part, bool seen = true) {
    EXPECT_TRUE(wait_for([&] { return hands.sees(part) == seen; })) << part;
  }
  void press(const char* button) {
    EXPECT_TRUE(wait_for([&] { return hands.press(button); })) << button;
  }
  void fill(const std::string& field, const std::string& text) {
    press(field.c_str());  // for the keyboard's focus
    EXPECT_TRUE(hands.fill(field, text)) << field;
  }
  // Clicks are refused while the program is busy; but one too many may undo the first.
  void press_until_seen(const char* button, const char* part) {
    using Clock = std::chrono::steady_clock;
    Clock::time_point again;
    EXPECT_TRUE(wait_for([&] {
      if (hands.sees(part)) return true;
      if (Clock::now() >= again && hands.press(button))
        again = Clock::now() + std::chrono::seconds(3);
      return false;
    })) << part;
  }

  // A line on the keyboard page. `learn` is for those that open no screen.
  void key_in(const std::string& line) {
    if (!std::exchange(has_keyboard_, true))
      press_until_seen("mainKEY", "keyIN"), await("keyboard");
    EXPECT_TRUE(wait_for([&] { return hands.type("keyIN", line); })) << line;
  }
  void learn(const std::string& line) {
    key_in(line);
    EXPECT_EQ(await("keyboard"), "OK") << line;
  }

  // The measure screen tells "2 of 4" whenever it is ready for the operator.
  void await_hits(int taken) { await("measure", std::to_string(taken) + " of "); }
  // "X Y Z  I J K": from there in that direction, in the part's own coordinates.
  void touch(const std::string& where) { at_machine("touch part " + where + "\n"); }
  // On a measure screen that has `before` hits; each is counted before the next is taken.
  void touch_all(const std::vector<std::string>& places, int before = 0) {
    for (const std::string& where : places) touch(where), await_hits(++before);
  }

  // The program's text, with single blanks and without empty lines.
  std::string end_learning() {
    key_in("ENDOF/PROGRAM;");
    EXPECT_EQ(next_state(), kIsIdle);
    has_keyboard_ = false;
    return learned_text();
  }
  std::string learned_text() {
    const std::string text = std::regex_replace(tree.read(kText), std::regex(" +"), " ");
    return std::regex_replace(text, std::regex(" ?\n[ \n]*"), "\n");
  }
  void run_learned() { execute(tree.read(kText)); }
  void run_with(const std::string& further_lines) {
    std::string text = tree.read(kText);
    execute(text.insert(text.rfind('\n', text.find("ENDOF")) + 1, further_lines));
  }

 private:
  bool has_keyboard_ = false;
};

}  // namespace qt7::test
