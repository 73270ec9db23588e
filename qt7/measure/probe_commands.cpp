#include "qt7/measure/probe_commands.h"

#include "qt7/foundation/upcalls.h"
#include "qt7/interpreter/argument_values.h"
#include "qt7/interpreter/dispatch_table.h"
#include "qt7/ipc/status_segment.h"

namespace qt7 {
namespace {

constexpr int kFirstSphereDefault = 10;  // argument records that remember diameter and centre

// Where the reference sphere stands, until the probe has located it.
int N_40011(Co& co, int) {
  double values[4];  // diameter, centre
  for (int i = 0; i < 4; ++i)
    if (const int error = GetDoubleNull(co, i, kLength, 0, values[i])) return error;
  double offsets[3] = {};
  if (const int error = upcalls().comp_offsets(offsets)) return error;
  TipBlock& tip = cv()->tip;
  if (tip.firstqual) return 0;
  tip.refsphdia = values[0];
  for (int i = 0; i < 3; ++i) tip.refsph[i] = values[i + 1] - offsets[i];
  for (int i = 0; i < 4; ++i) upcalls().SaveArgDefD(values[i], kLength, kFirstSphereDefault + i);
  return 0;
}

}  // namespace

void register_probe_handlers() {
  static constexpr HandlerRow kRows[] = {{40011, N_40011}};
  add_handlers(kRows);
}

}  // namespace qt7
