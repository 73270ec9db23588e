// Where a probe that is led along some way first meets something.
#pragma once
#include <functional>
#include <optional>

namespace qt7::sim {

inline constexpr double kPretravel = 1e-3;  // mm; so far the ball gives way unnoticed

// `clearance` is asked for places from 0 to `length`, and changes no faster than they do. A probe
// that touches at the start may leave, but not go deeper.
std::optional<double> first_contact(const std::function<double(double)>& clearance, double length);

}  // namespace qt7::sim
