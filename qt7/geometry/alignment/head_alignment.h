// What belongs to the machine (the table's axis, a probe's shaft) is stored in its own coordinates,
// and so stays true whatever the head alignment is. It is used in those of the head alignment.
#pragma once
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

void set_head_alignment(const AlignRec& head);  // the table alignment in force follows it
AlignRec table_in_force(AlignRec stored);
Vec3 shaft_in_force(const TipRecord& tip);

}  // namespace qt7
