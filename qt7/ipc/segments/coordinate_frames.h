// From machine to part coordinates and back, and in and out of the rotary table's rotation.
#pragma once
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

// position: the origin is applied; a direction is only rotated. from and to may be the same array.
void a_mach2part(const double from[3], bool position, const AlignRec& alignment, double to[3]);
void a_part2mach(const double from[3], bool position, const AlignRec& alignment, double to[3]);

// table: the rotary table's alignment; rotation: by its present angle.
void a_raw2trans(bool position, const AlignRec& table, const double rotation[3][3],
                 double point[3]);
void a_trans2raw(bool position, const AlignRec& table, const double rotation[3][3],
                 double point[3]);

}  // namespace qt7
