// Commands that set, keep and change the part alignment.
#pragma once
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

void register_alignment_handlers();

// Stored as the scales read it, so that it fits parts of any warmth.
[[nodiscard]] int save_part_alignment(std::string_view file, std::string_view name,
                                      int question = 0);

// For after align_part: the standard features and the CAD view follow the new alignment.
using AlignedBy = FeatureRec[3];  // plane, line and origin
int take_new_alignment(const AlignedBy& features);

// As align_rotate. A feature that lies along none of the part's axes is refused while one learns,
// and remarked on in a stored program.
[[nodiscard]] int turn_alignment(const Co& co, double degrees, const FeatureRec& feature);

}  // namespace qt7
