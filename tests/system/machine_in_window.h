// The window with a plate on the simulated machine, at which the test lets things happen.
#pragma once
#include <fcntl.h>

#include <chrono>
#include <thread>

#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "tests/system/operator_at_window.h"

namespace qt7::test {

constexpr const char* kPlate = "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  10  25\n";
constexpr const char* kWriteDiameter = "DONE/;\nFILE/WRITE; SCREEN, \"D %.3f\", HOLE.D\n";
const std::string kMeasureHole =
    "MOVE/PROBE; 50, 40, 20\n"
    "HOLE = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\n" +
    std::string(kWriteDiameter);

class MachineInWindow : public OperatorAtWindow {
 protected:
  using OperatorAtWindow::OperatorAtWindow;
  ~MachineInWindow() override { close(events_); }

  void start_all(const std::string& script = "", std::vector<std::string> options = {}) {
    start_with_part(kPlate, script, std::move(options));
  }
  void start_with_part(const std::string& part, const std::string& script = "",
                       std::vector<std::string> options = {}) {
    int ends[2];
    ASSERT_EQ(pipe2(ends, O_CLOEXEC), 0);
    const int input = dup(STDIN_FILENO);
    dup2(ends[0], STDIN_FILENO);
    start_machine(part, script, std::move(options));
    dup2(input, STDIN_FILENO);
    close(input), close(ends[0]);
    events_ = ends[1];
    start_window(0);
  }
  // Before the window starts.
  void set_setting(setting::Item item, int32_t value) {
    constexpr const char* kSettings = "/u/qt7/sys_data/files/sysconfed.bin";
    SysConfEntry entry;
    entry.set(value);
    tree.write(kSettings, tree.read(kSettings).replace(item * sizeof entry, sizeof entry,
                                                       entry.bytes, sizeof entry));
  }
  // Once the link has been told all that the window wants of it, and has asked for the position.
  void at_machine(const std::string& events) {
    // Who presses a button of the jog box has looked up at the screen first.
    if (events == "done\n" || events == "print\n")
      std::this_thread::sleep_for(std::chrono::milliseconds(1600));
    const auto answers = [&] { return std::ranges::count(tree.read("/traffic"), '<'); };
    const auto before = answers();
    EXPECT_TRUE(wait_for([&] { return answers() > before + 1; }));
    tell_machine(events);
  }
  void tell_machine(const std::string& events) {
    EXPECT_EQ(write(events_, events.data(), events.size()), std::ssize(events));
  }
  // Its place there.
  std::size_t await_traffic(const char* text, std::size_t from = 0) {
    std::size_t found = 0;
    EXPECT_TRUE(wait_for(
        [&] { return (found = tree.read("/traffic").find(text, from)) != std::string::npos; }));
    return found;
  }

 private:
  int events_ = -1;
};

}  // namespace qt7::test
