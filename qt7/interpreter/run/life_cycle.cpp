#include "qt7/interpreter/run/life_cycle.h"

#include <cstdio>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/trace_profile.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/peers.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/interpreter/commands/controller_commands.h"
#include "qt7/interpreter/commands/correction_commands.h"
#include "qt7/interpreter/commands/external_program.h"
#include "qt7/interpreter/commands/feature_commands.h"
#include "qt7/interpreter/commands/feature_file_commands.h"
#include "qt7/interpreter/commands/feature_sort.h"
#include "qt7/interpreter/commands/file_commands.h"
#include "qt7/interpreter/commands/memory_commands.h"
#include "qt7/interpreter/commands/nominal_commands.h"
#include "qt7/interpreter/commands/prompt_commands.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/commands/tool_commands.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/older/listing.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/roles/contour_analysis.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/interpreter/run/startup_settings.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/set_point_commands.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/jump_list.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/reserved_state.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/cad_model.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/output.h"
#include "qt7/store/roles/sheet_metal.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr const char* kNoRealPart = "_CurPart_";

enum ControllerState { kNotStarted = 0, kStarted = 1 };  // negative: the error of the failed start

struct LifeCycleState {
  int controller = kNotStarted;
  int32_t controller_started_at = 0;
  bool cleaned_up = false;
} state;

int fail(int error, const char* text) {
  BuildErrorStr(error, text);
  return error;
}

int attach() {
  const struct {
    const char* name;
    int (*step)();
  } steps[] = {{"GetAttachedCompData()", [] { return the_station().GetAttachedCompData(); }},
               {"InitCompData()", [] { return the_station().InitCompData(); }},
               {"InitConfigure()", InitConfigure},
               {"OpenDb()", OpenDb}};
  if (const int error = the_station().InitSys()) {
    BuildErrorStr(error, "InitSys(XdvName)");
    return kErrFatal;
  }
  the_station().MessageState(false);
  state.cleaned_up = false;
  for (const auto& [name, step] : steps) {
    if (const int error = step()) {
      BuildErrorStr(error, name);
      return kErrFatal;
    }
  }
  return 0;
}

void start_controller() {
  if (state.controller != kNotStarted) return;
  const int error = fpxvaltalk(CCINIT);
  if (error) BuildErrorStr(error, "fpxvaltalk(CCINIT)");
  state.controller = error ? error : kStarted;
  if (error == 0) state.controller_started_at = time_now();
}

// The link process holds the machine at its end, and leaves it to the jog box.
void stop_controller() {
  const bool was_linked = state.controller == kStarted && cv()->link_process > 1;
  end_link_processes();
  if (was_linked && !CheckDeath())
    std::printf("Cleanup: did not receive death message from ctllink\n");
  if (state.controller == kStarted) tell_controller(CCMESSCLEAR);
}

int reset_real_part() {
  the_run_display().HIST_reset();
  if (const int error = UseSysconfed()) {
    constexpr int kSettingsOfStation = 1645;
    set_explanation(error, GetTextPtr(kText20, kSettingsOfStation) + ' ' + explained_error(error));
    return fail(error, "UseSysconfed()");
  }
  the_output().load_report_tables();
  return 0;
}

}  // namespace

void register_interpreter_handlers() {
  bind_interpreter_state();
  bind_reserved_time(kRsvSystem, 1, &state.controller_started_at);
  register_dumps();
  register_text_handlers();
  register_level_handlers();
  register_flow_handlers();
  register_error_handlers();
  register_read_write_handlers();
  register_file_handlers();
  register_setting_handlers();
  register_step_handlers();
  register_controller_handlers();
  register_correction_handlers();
  register_tool_handlers();
  register_external_programs();
  register_prompt_handlers();
  register_memory_handlers();
  register_nominal_handlers();
  register_older_handlers();
  register_feature_handlers();
  register_feature_file_handlers();
  register_set_point_handlers();
  register_sort_handlers();
}

int init_system() {
  int result = attach();
  if (result == 0) {
    InitRTL();
    files().FD[kPrinter].spool = 0;
    start_controller();
    the_station().MessageState(true);
    if (const int error = the_peers().LoadNetwatch()) lprintf(0, "LoadNetwatch: %d\n", error);
    Loadspawnhelp();  // without it programs are started directly
  } else {
    OpenDb();  // so that the error can be shown
  }
  the_output().InitPrinterSettings();
  return result;
}

int reset_all() {
  if (state.controller < 0) return state.controller;
  if (SubLevel == 0)
    if (const int error = InitConfigure()) return fail(error, "InitConfigure()");
  clear_profile();
  FreeExecPass();
  FreePass1();
  if (SubLevel == 0) {
    the_peers().merge_init('R');
    align_init();
    tip_init();
    tool_init(-1);
    the_sheet_metal().sm_init();
    the_station().comp_force(1);
    ResetCV();
    password_init();
    the_cad_model().InitCadData();
  }
  InitPass1();
  return InitExecPass();
}

int reset_tree() {
  if (SubLevel > 0) return 0;
  InitTnode();
  forget_remarks();
  CloseThings();
  if (const int error = TempTextRTL('O')) return fail(error, "TempTextRTL('O')");
  const bool real_part = current_part() != kNoRealPart;
  if (real_part) {
    if (const int error = OpenFeature()) return fail(error, "OpenFeature()");
    // A run that is begun again, or whose process died, has left its last page in the printer.
    for (const FormFeedItem item : {kEndOfProgramFeed, kStartOfProgram})
      DoSysconfedFormFeeds("RESETTREE", 0, item);
  }
  FreeArgDb();
  if (const int error = InitArgDb()) return fail(error, "InitArgDb()");
  if (const int error = InitStdFeatures()) return fail(error, "InitStdFeatures()");
  InitCrsvData();
  the_argument_defaults().InitArgDefaults();
  tell_controller(CCINITDEFAULTS);
  the_measuring().begin_program();
  const int error = real_part ? reset_real_part() : 0;
  program_begins();
  return error;
}

int close_programs(bool delete_program) {
  // A stopped run and a program without ENDOF/PROGRAM have a last page too. Where the process ends
  // with its display, nobody could wait for the answer.
  if (GuiInterFlag != CLEANUP) DoSysconfedFormFeeds("CLOSE", 0, kEndOfProgramFeed);
  for (; SubLevel > 0; --SubLevel) close_program_files(kLeaveLevel);
  if (delete_program)
    DeleteAllRTL();
  else
    close_program_files();
  CloseThings();
  TempTextRTL('D');
  ResetSingleStep();
  if (!learning()) the_peers().merge_init('I');
  return 0;
}

void CloseThings() {
  const auto trace_step = [](const char* name, int result) {
    lprintf(0x800000, "CloseThings: %s: %d\n", name, result);
  };
  close_working_features();
  the_plot_view().CloseDraw(true);
  DropSetPoint();  // its DONE/ never came
  trace_step("CloseMultBuffer", CloseMultBuffer());
  trace_step("ResetXPROC", ResetXPROC());
  trace_step("CloseScanFile", CloseScanFile());
  the_statistics().ResetStat();
  older::reset_listing();
  the_contour_analysis().Initialize_com_mat();
  InitFeatToDelete(false);
  InitJ2L();
  the_measuring().ResetMDP();
  the_measuring().close_program();
}

int OpenFeature() {
  if (const int error = open_working_features()) {
    BuildErrorStr(error, "OpenFeature()");
    return kErrFatal;
  }
  return 0;
}

int ResetFeatureFile() {
  close_working_features();
  return OpenFeature();
}

void CleanUp() {
  the_run_display().ReleaseExecDisplay(true);
  if (std::exchange(state.cleaned_up, true)) return;
  the_peers().UnloadNetwatch();
  Unloadspawnhelp();
  FreeCrsvData();
  stop_controller();
  FreeExecPass();
  FreePass1();
  CloseDb();
  CloseSysconfed();
  ClosePrinter();
  the_station().CloseDalvo();
  the_station().KillComp();
}

void ResetCV() {
  StatusSegment& status = *cv();
  for (int i = 0; i < 3; ++i) status.counter_xyz[i] = status.counter_ijk[i] = 0;
  status.counter_a = status.counter_b = status.counter_table = 0;
  status.inch = IntConf(setting::kInch);
  status.popup_enabled = 1;
  status.angle_format = IntConf(setting::kAngleFormat);
  status.second_angle_format = IntConf(setting::kTableAngleFormat);
  status.decimals = static_cast<int16_t>(IntConf(setting::kCounterDecimals));
  status.wrist_decimals = static_cast<int16_t>(IntConf(setting::kWristDecimals));
  status.table_decimals = static_cast<int16_t>(IntConf(setting::kTableDecimals));
}

int GetLearnCo(Co& co) {
  co = LearnCo();
  return 0;
}

int GetLearnCoCheckArguments(Co& co) {
  GetLearnCo(co);
  return CheckArguments(co, 0);
}

}  // namespace qt7
