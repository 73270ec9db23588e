// Events that happen by themselves in a run of a simulated controller.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7::sim {

class Script {
 public:
  enum When { kCommand, kTouch, kHand, kTime };

  // "touch 3: miss" happens before the third touch, "command 20: estop" before the twentieth
  // command, "hand 2: done" when hits by hand are awaited for the second time ("hand:" the first),
  // "1.5: done" after so many seconds. Empty, or what is wrong.
  [[nodiscard]] std::string add(std::string_view line);
  // Complaints begin with "NAME:LINE: ".
  [[nodiscard]] std::string read(std::string_view text, std::string_view name = "script");

  // What is due at that count or time; each event comes once.
  std::vector<std::string> take(When when, double number);
  double next_time() const;  // infinity: none

 private:
  struct Row {
    When when;
    double number;
    std::string event;
  };
  std::vector<Row> rows_;
};

}  // namespace qt7::sim
