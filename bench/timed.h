// One line of a measurement: what was done, how long it took, and what it may take.
#pragma once
#include <chrono>
#include <cstdio>

namespace qt7::bench {

template <typename Work>
void timed(const char* what, double allowed_seconds, Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
  std::printf("%-48s %8.1f ms (allowed %.0f ms)\n", what, taken.count() * 1000,
              allowed_seconds * 1000);
}

}  // namespace qt7::bench
