#include "qt7/interpreter/values/reserved_state.h"

#include "qt7/foundation/language/servo_db.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/scan/last_scans.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {

namespace {

constexpr int kLastSlot = 8;

std::string tool_name() {
  const int slot = ToolData.slot_of_tool;
  return slot >= 1 && slot <= kLastSlot ? ToolData.tool_names[slot].str() : "";
}

int32_t last_slot_in_use() {
  int slot = kLastSlot;
  while (slot > 0 && ToolData.tool_names[slot].empty()) --slot;
  return slot;
}

std::string rack_port() {
  const Port& port = files().PortD[0];
  return ToolData.configured && port.mode ? port.name.str() : "";
}

void bind_tool() {
  bind_reserved_text(kRsvTool, 0, tool_name);
  bind_reserved(kRsvTool, 1, &ToolData.rack);
  bind_reserved(kRsvTool, 2, &ToolData.slot_of_tool);
  bind_reserved(kRsvTool, 3, last_slot_in_use);
  bind_reserved_text(kRsvTool, 4, rack_port);
  bind_reserved_text(kRsvTool, 5, [] { return ToolData.calibration_file.str(); });
  bind_reserved_text(kRsvTool, 6, [] { return ToolData.inventory_file.str(); });
}

template <bool wants_model>
int32_t servo_word() {
  int type = 0, model = 0;
  GETservotypemodel(type, model);
  return wants_model ? model : type;
}

void bind_controller() {
  bind_reserved(kRsvSystem, 2, servo_word<false>);
  bind_reserved(kRsvSystem, 3, servo_word<true>);
  bind_reserved(kRsvSystem, 7, current_servo_error);
  bind_reserved(kRsvSystem, 8, servo_kind);
}

}  // namespace

void bind_interpreter_state() {
  bind_tool();
  bind_controller();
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
  bind_reserved_text(kRsvContour, 0, [] { return last_scans.Cnt_Lastinp.str(); });
  bind_reserved_text(kRsvContour, 1, [] { return last_scans.Cnt_Lastout.str(); });
  bind_reserved_text(kRsvContour, 2, [] { return ScanInfo.actual_name.str(); });
  bind_reserved(kRsvPlot, 0, &settings.WritePLOTtoMETA);
  bind_reserved(kRsvPlot, 1, &settings.WritePLOTtoLLF);
}

}  // namespace qt7
