#include "qt7/interpreter/values/reserved_state.h"

#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/reserved_vars.h"
#include "qt7/store/tolerance.h"

namespace qt7 {

void bind_interpreter_state() {
  const ProgramSettings& settings = program_settings();
  bind_reserved(kRsvProbe, 39, &settings.ProbeStateFlag);
  bind_reserved(kRsvSystem, 4, &settings.PrintLLF);
  bind_reserved(kRsvSystem, 5, &SystemErrNo);
  bind_reserved_text(kRsvSystem, 6, [] { return SystemErrMsg; });
  for (int axis = 0; axis < static_cast<int>(kReportAxes.size()); ++axis) {
    for (int i = 0; i < 3; ++i) bind_reserved(kRsvTolerance1 + i, axis, &Tolerance.values[i][axis]);
    for (int i = 1; i < 3; ++i)
      bind_reserved(kRsvResults2 + i - 1, axis, &TolResults.values[i][axis]);
    bind_reserved(kRsvResults1, axis, &TolResults.values[0][axis]);
  }
  bind_reserved_text(kRsvResults1, 18, [] { return LastReportedName.str(); });
  bind_reserved(kRsvResults1, 19, &OutTol);
  bind_reserved(kRsvResults1, 20, &TolResults.bonus);
  bind_reserved(kRsvSetup, 3, &vtalk.prehit);
  bind_reserved(kRsvSetup, 4, &vtalk.retract);
  bind_reserved(kRsvSetup, 7, &vtalk.searchfactor);
  bind_reserved(kRsvPlot, 0, &settings.WritePLOTtoMETA);
  bind_reserved(kRsvPlot, 1, &settings.WritePLOTtoLLF);
}

}  // namespace qt7
