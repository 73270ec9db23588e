#include "qt7/interpreter/commands/memory_commands.h"

#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/labels.h"

namespace qt7 {
namespace {

int act(const Co& co, CellFunction function, int seconds, int& result) {
  const CellBank bank = co.comm_opt_num >= op::kMemoryByteSet ? kByteBank : kBitBank;
  return XprocAction(bank, function, co.ar[0].u.i, co.ar[1].u.i, co.ar[2].u.i, seconds, result);
}

int set_cell(Co& co, int) {
  int value = 0;
  return act(co, kSetCell, 0, value);
}

int branch_on_cell(Co& co, int) {
  if (learning()) return 0;
  int holds = 0;
  if (const int error = act(co, kTestCell, 0, holds)) return error;
  return holds ? BranchRTL(co.ar[3].arg) : 0;
}

int wait_for_cell(Co& co, int) {
  int holds = 0;
  return learning() ? 0 : act(co, kWaitForCell, co.ar[3].u.i, holds);
}

}  // namespace

void register_memory_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kMemoryBitSet, set_cell},         {op::kMemoryBitTest, branch_on_cell},
      {op::kMemoryBitWait, wait_for_cell},   {op::kMemoryByteSet, set_cell},
      {op::kMemoryByteTest, branch_on_cell}, {op::kMemoryByteWait, wait_for_cell}};
  add_handlers(kRows);
}

}  // namespace qt7
