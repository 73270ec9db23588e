// The ball of the settings may be another one than those of the tips that were recalled.
#pragma once
#include <cstdint>
#include <string>

namespace qt7 {

struct pcd;

// The first feature that is measured while tips are at hand, but none is selected, asks.
[[nodiscard]] bool may_measure_without_tip(const pcd& p);
void ask_about_tip_again();  // a sitting begins

// As GetNewName proposes it, but a new tip never takes the place of one that was recalled.
int new_label(int32_t code, std::string& name);

}  // namespace qt7
