// Events that happen by themselves in a run of a simulated controller.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7::sim {

class Script {
 public:
  // "touch 3: miss" happens before the third touch, "command 20: estop" before the twentieth
  // command, "1.5: done" after so many seconds. Empty, or what is wrong.
  std::string add(std::string_view line);
  std::string read(std::string_view text);  // lines; '#' begins a comment

  // What is due; each event comes once.
  std::vector<std::string> take_before(int command, int touch);
  std::vector<std::string> take_at(double seconds);
  double next_time() const;  // infinity: none

 private:
  enum class When { kCommand, kTouch, kTime };
  struct Row {
    When when;
    double number;
    std::string event;
  };
  std::vector<std::string> take(When when, double number);

  std::vector<Row> rows_;
};

}  // namespace qt7::sim
