#include "qt7/interpreter/commands/tool_commands.h"

#include <array>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/link/rack/rack_moves.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/measure_display.h"

namespace qt7 {
namespace {

constexpr int kToolChangeQuestion = 141;

// A tool is changed in the middle of whatever runs or is learned: all that comes back afterwards.
class InterruptedProgram {
 public:
  InterruptedProgram() {
    have_positions_ = GetAllPosRTL(positions_) == 0;
    // The level above an open scan program is that of the scan's results.
    if (IsSCANNominalActive()) ++SubLevel;
    start_level_ = SubLevel;
    GuiInterFlag = EXECPREDCC;
    cv()->LearnMode = kExecuteMode;
    AllowCommandsDuringScan("TOOL/CHANGE", true);
    IgnoreOkayToDoDCC(true);
  }
  ~InterruptedProgram() {
    if (!left_) go_back();
    GuiInterFlag = request_;
    CurFeat = feature_;
    the_measure_display().tool_changed();
    AllowCommandsDuringScan("TOOL/CHANGE", false);
    IgnoreOkayToDoDCC(false);
  }
  InterruptedProgram(const InterruptedProgram&) = delete;

  // One of its labels takes an error: that has closed the levels and set the position.
  void leave_by_jump() { left_ = true; }
  int start_level() const { return start_level_; }
  bool in_scan() const { return start_level_ > level_; }

 private:
  void go_back() {
    for (int open = SubLevel; SubLevel > start_level_; open = SubLevel) {
      CloseSub(kDropLevelText);
      if (SubLevel == open) --SubLevel;  // its files can't be closed properly
    }
    SubLevel = level_;
    cv()->LearnMode = run_mode_;
    if (have_positions_ && SetAllPosRTL(positions_))
      lprintf(trace::kTools, "TOOL/CHANGE: the program's position is lost\n");
  }

  const int level_ = SubLevel, request_ = GuiInterFlag;
  const int32_t run_mode_ = cv()->LearnMode;
  const FeatureRec feature_ = CurFeat;
  std::array<int64_t, kSections> positions_{};
  bool have_positions_ = false;
  int start_level_ = 0;
  bool left_ = false;
};

int run_subprogram(const InterruptedProgram& interrupted) {
  Co co;
  while (ReadCoRTL(co)) {
    if (co.comm_opt_num == op::kComment) continue;
    const int action = the_station().CheckForAction("execpass()");
    if (action == kJumped && SubLevel > interrupted.start_level()) continue;
    if (action) return action;
    const int32_t code = co.comm_opt_num;
    const int result = ExecComm(co, EXECPREDCC);
    if (SubLevel <= interrupted.start_level()) {
      const bool has_ended = code == op::kSubroutineEnd && interrupted.in_scan();
      return has_ended && result != kJumped ? 0 : result;
    }
    if (result && result != kJumped) return result;
  }
  return end_of_commands();
}

// Fly mode is off while the probe is being changed.
class FlyModeOff {
 public:
  FlyModeOff() {
    const LeaveLinkErrors for_the_next_request;
    if (was_on_) tell_controller(CCDISABLEFLY);
  }
  ~FlyModeOff() {
    const LeaveLinkErrors for_the_next_request;
    if (was_on_) tell_controller(CCENABLEFLY);
  }
  FlyModeOff(const FlyModeOff&) = delete;

 private:
  const bool was_on_ = program_settings().FlyMode != 0;
};

int call_subprogram(Co& call) {
  InterruptedProgram interrupted;
  if (const int error = GetSubRTL(call)) return error;
  const FlyModeOff fly_mode;
  const int result = run_subprogram(interrupted);
  if (result == kJumped) interrupted.leave_by_jump();
  return result;
}

// TOOL/CHANGE
int N_8101(Co& co, int) {
  if (ToolData.configured == 0) return kErrNoRack;
  const bool named = co.num_args_act > 0 && co.ar[0].ArgError == 0;
  const std::string tool = named ? co.ar[0].arg.str() : std::string();
  if (tool == "UPDATE") return tool_init(0);
  Co call = co;
  if (named) {
    const int slot = FindToolMatch(tool);
    if (slot == 0) return mark_argument(co, 0, kErrNotInRack);
    call.ar[1] = {};
    call.ar[1].arg = std::to_string(slot);
    call.ar[1].u.i = slot;
    call.num_args_act = call.num_args_req = 2;
  }
  // The learn window tries the line first, and calls the program when the operator has agreed.
  if (learning() && !(GuiInterFlag & (kUseController | kWriteCommand))) return kOk;
  if (!learning()) {
    const int answer = OkayToDoDCC(kToolChangeQuestion, co, 0, 0);
    if (answer != 0 && answer != 1) return answer;
  }
  std::copy_backward(std::begin(call.ar), std::end(call.ar) - 1, std::end(call.ar));
  call.ar[0] = {};
  call.ar[0].arg = ToolData.subprogram.view();
  ++call.num_args_act;
  ++call.num_args_req;

  const int32_t start = time_now();
  const int result = call_subprogram(call);
  lprintf(trace::kTools, "%s(%s): Total Time in seconds = %d; RetVal = %d\n", "TOOL/CHANGE",
          tool.c_str(), time_now() - start, result);
  tool_init(0);
  return result;
}

// TOOL/RACK
int N_8103(Co& co, int) {
  if (ToolData.configured == 0) return kErrNoRack;
  if (ToolData.rack != kRackAcr1 && ToolData.rack != kRackSlide) return 0;
  const int action = co.ar[0].u.i;
  return action < 0 || action > 4 ? kErrBadRequest : move_tool_rack(action);
}

// The other rack takes only probes of its own sort: first its cartridge holder is fetched.
int fetch_holder(int32_t rack) {
  const char* holder = rack == kRackScr200  ? "TP200CART"
                       : rack == kRackMcr20 ? "TP20CART"
                                            : nullptr;
  if (!holder) return 0;
  if (FindToolMatch(holder) == 0) return kErrNotInRack;
  Co change;
  change.Command = "TOOL";
  change.Option = "CHANGE";
  change.comm_opt_num = op::kToolChange;
  change.num_args_req = change.num_args_act = 1;
  change.ar[0].arg = holder;
  return NotErrors(N_8101(change, 0));
}

// TOOL/SELECTRACK
int N_8104(Co& co, int) {
  static constexpr int32_t kRacks[] = {kRackAcr1, kRackScr200, kRackMcr20, kRackAcr3};
  const int choice = co.ar[0].u.i;
  const int32_t wanted = choice >= 1 && choice <= 3 ? kRacks[choice] : kRackAcr1;
  const int32_t current = ToolData.rack;
  if (std::find(std::begin(kRacks), std::end(kRacks), current) == std::end(kRacks))
    return kErrBlockFile;
  if (!has_rack(wanted)) return mark_argument(co, 0, kErrBlockFile);
  if (wanted != current)
    if (const int error = fetch_holder(wanted)) return error;
  std::string path;
  if (f_MakeName(kLastRackFile, kRackFile, path) || replace_file(path, std::to_string(wanted)))
    lprintf(trace::kTools, "TOOL/SELECTRACK: %s can't be written\n", path.c_str());
  return tool_init(0);
}

}  // namespace

void register_tool_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kToolChange, N_8101}, {op::kToolRack, N_8103}, {op::kToolSelectrack, N_8104}};
  add_handlers(kRows);
}

}  // namespace qt7
