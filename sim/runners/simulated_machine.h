// A simulated controller as a process of the runner. An interrupt at the terminal doesn't reach it,
// so it is still there when the others tell it to hold; but it doesn't outlive a runner that is
// killed.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7::sim {

class SimulatedMachine {
 public:
  SimulatedMachine() = default;
  ~SimulatedMachine();
  SimulatedMachine(const SimulatedMachine&) = delete;

  // `program` stands beside the runner. It says on standard error what it has to complain of.
  [[nodiscard]] bool start(const std::string& program, std::vector<std::string> options);
  void tell(std::string_view event) const;  // nothing while there is no machine

 private:
  int process_ = 0, events_ = -1;
};

}  // namespace qt7::sim
