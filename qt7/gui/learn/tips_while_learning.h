// Learning looks after the tips: the right one must be selected, and a new one has a name of its
// own.
#pragma once
#include <cstdint>
#include <string>

namespace qt7 {

struct pcd;

// A feature that is to be measured asks when no tip is selected, or the wrist was turned away from
// the angles at which it was qualified; once in a sitting about the same.
[[nodiscard]] bool may_measure_with_tip(const pcd& p);
void ask_about_tip_again();  // a sitting begins

// As GetNewName proposes it, but a new tip never takes the place of one that was recalled.
int new_label(int32_t code, std::string& name);

}  // namespace qt7
