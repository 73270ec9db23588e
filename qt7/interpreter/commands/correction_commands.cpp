#include "qt7/interpreter/commands/correction_commands.h"

#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/alignment/head_alignment.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"

namespace qt7 {
namespace {

// From where the table is now; the alignment tells where its axis stands.
int use_table_alignment() {
  if (const int error = fpxvaltalk(CCREADCOUNTER)) return error;
  StatusSegment& status = *cv();
  AlignRec stored;
  if (const int error = align_read("TableComp", "Table_1", kTableAlignmentFile, stored))
    return error;
  m_getrotmat(status.table_angle, 2, status.table_matrix);
  status.table_alignment = table_in_force(stored);
  return 0;
}

// SETUP/COMPENSATE
int N_1202(Co& co, int) {
  if (int32_t on; take_given(co, 0, on)) {
    the_station().comp_force(on);
    constexpr int kNoErrorTable = 1641;
    if (on && cv()->volcomp_switch != 1 && !without_controller()) remark_on(co, kNoErrorTable);
  }
  take_given(co, 1, cv()->tip.comp);
  if (int32_t on; take_given(co, 2, on)) {
    if (!on)
      cv()->table_alignment.state = 0;
    else if (const int error = use_table_alignment())
      return co.ar[2].ArgError = static_cast<int16_t>(error);
  }
  take_given(co, 3, VqualState);
  return 0;
}

}  // namespace

void register_correction_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kSetupCompensate, N_1202}};
  add_handlers(kRows);
}

}  // namespace qt7
