// One line of a measurement: what was done, how long it took, and what it may take.
#pragma once
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <initializer_list>
#include <string>

namespace qt7::bench {

template <typename Work>
void timed(const char* what, double allowed_seconds, Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
  std::printf("%-48s %8.1f ms (allowed %.0f ms)\n", what, taken.count() * 1000,
              allowed_seconds * 1000);
}

// Of one processor, that these processes take together in the next seconds, and how often they
// wake.
inline void processor_share(const char* what, std::initializer_list<int> processes) {
  constexpr int kSeconds = 5;
  struct Use {
    double running_ns = 0, turns = 0;
  };
  const auto so_far = [processes] {
    Use sum;
    for (const int pid : processes) {
      Use use;
      double waiting_ns = 0;
      std::ifstream("/proc/" + std::to_string(pid) + "/schedstat") >> use.running_ns >>
          waiting_ns >> use.turns;
      sum = {sum.running_ns + use.running_ns, sum.turns + use.turns};
    }
    return sum;
  };
  const Use before = so_far();
  sleep(kSeconds);
  const Use after = so_far();
  std::printf("%-48s %8.2f %% of a processor, %.0f wake-ups a second\n", what,
              (after.running_ns - before.running_ns) / 1e7 / kSeconds,
              (after.turns - before.turns) / kSeconds);
}

}  // namespace qt7::bench
