// Where tips were recalled, or qualified, learning looks after them: one must be selected, and a
// new one has a name of its own.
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
