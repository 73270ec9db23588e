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

// Of one processor, that these processes take together in the next seconds.
inline void processor_share(const char* what, std::initializer_list<int> processes) {
  constexpr int kSeconds = 5;
  const auto ticks = [processes] {
    double sum = 0, user = 0, system = 0;
    for (const int pid : processes) {
      std::ifstream file("/proc/" + std::to_string(pid) + "/stat");
      std::string word;
      for (int i = 0; i < 13; ++i) file >> word;
      if (file >> user >> system) sum += user + system;
    }
    return sum;
  };
  const double before = ticks();
  sleep(kSeconds);
  const double used_s = (ticks() - before) / static_cast<double>(sysconf(_SC_CLK_TCK));
  std::printf("%-48s %8.1f %% of a processor\n", what, 100 * used_s / kSeconds);
}

}  // namespace qt7::bench
