// The ball of the settings may be another one than those of the tips that were recalled.
#pragma once

namespace qt7 {

struct pcd;

// The first feature that is measured while tips are at hand, but none is selected, asks.
[[nodiscard]] bool may_measure_without_tip(const pcd& p);
void ask_about_tip_again();  // a sitting begins

}  // namespace qt7
