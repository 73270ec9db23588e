#include "sim/machine/part/contact.h"

#include <algorithm>
#include <cmath>

namespace qt7::sim {
namespace {

struct Sample {
  double way, clearance;
};

// By chords; an end that stays loses half its weight, so that both close in.
double crossing(const std::function<double(double)>& clearance, Sample clear, Sample inside) {
  constexpr double kExact = 1e-7;
  constexpr int kMostRounds = 60;
  Sample between = clear;
  for (int i = 0; i < kMostRounds && std::abs(between.clearance) > kExact; ++i) {
    const bool was_clear = between.clearance > 0;
    between.way =
        std::lerp(clear.way, inside.way, clear.clearance / (clear.clearance - inside.clearance));
    between.clearance = clearance(between.way);
    const bool is_clear = between.clearance > 0;
    (is_clear ? clear : inside) = between;
    if (i > 0 && is_clear == was_clear) (is_clear ? inside : clear).clearance /= 2;
  }
  return between.way;
}

}  // namespace

std::optional<double> first_contact(const std::function<double(double)>& clearance, double length) {
  constexpr double kLeastStep = 0.05;  // what is grazed in between is less deep than the pretravel
  Sample here{0, clearance(0)}, last_clear = here;
  double deepest = -std::abs(here.clearance);
  while (here.way < length) {
    deepest = std::max(deepest, std::min(here.clearance, 0.));
    if (here.clearance > 0) last_clear = here;
    here.way = std::min(here.way + std::max(std::abs(here.clearance), kLeastStep), length);
    here.clearance = clearance(here.way);
    if (here.clearance < deepest - kPretravel)
      return last_clear.clearance > 0 ? crossing(clearance, last_clear, here) : 0;
  }
  return std::nullopt;
}

}  // namespace qt7::sim
