// The file that the form plots read: a fitted feature and its hits in the feature's own frame.
#pragma once
#include <span>
#include <string>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

// smallest, largest: where the extreme deviations are, machine coordinates; they are taken to part
// coordinates. Sets featalign.
[[nodiscard]] int setupplot(const FeatureRec& feature, std::span<const SetPoint> hits,
                            const double reference_direction[3], const double origin[3],
                            double smallest[3], double largest[3]);
// A feature that is measured anew has none, until its next fit keeps some.
void forget_form_plot_data(std::string label);

}  // namespace qt7
