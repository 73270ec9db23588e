#include "qt7/geometry/alignment/head_alignment.h"

#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

// The rows of a table's matrix are its axes.
AlignRec through_head(decltype(a_mach2part) convert, AlignRec table) {
  convert(table.origin, true, cv()->head_alignment, table.origin);
  for (double* axis : table.matrix) convert(axis, false, cv()->head_alignment, axis);
  return table;
}

}  // namespace

void set_head_alignment(const AlignRec& head) {
  const AlignRec table = through_head(a_part2mach, cv()->table_alignment);
  cv()->head_alignment = head;
  cv()->table_alignment = table_in_force(table);
}

AlignRec table_in_force(AlignRec stored) { return through_head(a_mach2part, stored); }

Vec3 shaft_in_force(const TipRecord& tip) {
  Vec3 shaft;
  a_mach2part(tip.shaftvec, false, cv()->head_alignment, shaft.v);
  return shaft;
}

}  // namespace qt7
