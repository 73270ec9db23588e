// The two passes of an alignment program, made from the commands that the operator learned once.
#pragma once
#include <span>
#include <vector>

#include "qt7/geometry/alignment/nominal_points.h"
#include "qt7/store/records.h"

namespace qt7 {

// Without moves, and with hits by hand in the place of those that the machine takes.
[[nodiscard]] int ConvertManual321(std::span<const Co> learned, std::vector<Co>& program);

// Aimed at the nominal places. All else goes where it went before, but in the coordinates of the
// present part alignment; learned_in is the one in which it was written.
[[nodiscard]] int ConvertAuto321(std::span<const Co> learned, const Nom321& data,
                                 const AlignRec& learned_in, std::vector<Co>& program);

}  // namespace qt7
