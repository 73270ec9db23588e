#include "sim/runners/program_runner.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <iterator>
#include <thread>
#include <utility>

#include "qt7/cad/cad_roles.h"
#include "qt7/cad/contour/contour_commands.h"
#include "qt7/cad/translate/current_drawing_plot.h"
#include "qt7/cad/translate/translate_commands.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/text_line.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/server/events.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/partners/merge.h"
#include "qt7/partners/statistics.h"
#include "qt7/plot/commands/plot_commands.h"
#include "qt7/plot/printers/printer_files.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/plot/report/printer_commands.h"
#include "qt7/plot/report/report_commands.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/program_types.h"
#include "qt7/store/program/text_section.h"
#include "sim/operator/program_text.h"
#include "sim/runners/console.h"

namespace qt7 {
namespace {

constexpr int kSubroutineFile = 10;

RunPlace chosen_place = kAtDesk;

struct SourceText {
  std::string path;  // as the caller gave it
  std::string name;  // of part, program or subroutine
  std::string system_path;
};

ProgramError error_of(int code, const std::string& file = {}) {
  return {code, file, 0, {}, explained_error(code)};
}

int take_text(const std::string& path, const std::string& system_path) {
  std::string text;
  if (const int error = read_outside_text(path, text)) return error;
  return replace_file(system_path, text);
}

int make_part(const std::string& part) {
  if (const int error = make_part_directories(part)) return error;
  std::string main_file;
  const int result = f_InitFiles(part, part, main_file);
  if (result == kErrCreate) set_explanation(result, GetError(result) + ": " + error_subject().name);
  return result == kErrFileMissing ? 0 : result;  // a new program has no stored form yet
}

int compile_subroutine(SourceText& source) {
  if (const int error = f_MakeName(source.name, kSubroutineFile, source.system_path)) return error;
  make_directories(source.system_path.substr(0, source.system_path.rfind('/')));
  if (const int error = take_text(source.path, source.system_path)) return error;
  Library library;
  if (const int error = MakeLocalLibRTL(source.name, kSubroutineType, library)) return error;
  SaveSubInfoRTL(SubLevel + 1, library, 0);
  ++SubLevel;
  current_program().program_name = source.name;
  int result = OpenAllRTL("w+");
  if (result == 0) result = BuildRand(source.name, source.system_path, kSubroutineType, false);
  SetPathNamesRTL(--SubLevel);
  return result;
}

ProgramError compile(std::vector<SourceText>& subroutines, const SourceText& program) {
  for (SourceText& source : subroutines) {
    if (const int error = compile_subroutine(source)) {
      ProgramError result = error_of(error, source.path);
      result.line = compiler_place().BuildRandLineNo;
      result.line_text = compiler_place().BuildRandNextCmd;
      return result;
    }
  }
  if (const int error = GuiInter(PREPROCLLF)) {
    ProgramError result = error_of(error, program.path);
    result.line = compiler_place().BuildRandLineNo;
    result.line_text = gm->line;
    return result;
  }
  return {};
}

ProgramError execute(const std::vector<SourceText>& subroutines, const SourceText& program) {
  gm->co = {};
  int error = GuiInter(without_controller() ? EXECPRE : EXECPREDCC);
  if (error == 0) error = fpxvaltalk(CCVALWAIT);  // the end holds the machine where it is
  if (error == 0) return {};
  ProgramError result = error_of(error, program.path);
  const std::string running = GetNameRTL(-1);
  if (running != program.system_path) result.file = GetNameRTL(-2);  // called from the tree
  for (const SourceText& source : subroutines)
    if (source.system_path == running) result.file = source.path;
  result.line = line_in_text(gm->co);
  result.line_text = gm->line;
  return result;
}

// It was started a moment ago, beside this program.
void await_server() {
  ServerClient server;
  for (int look = 0; look < 2000 && (!is_served(kServerKeyFile) || server.open()); ++look)
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

ProgramError run(std::vector<SourceText>& subroutines, SourceText& program) {
  for (const char* folder :
       {"/u/tmp", "/temp", "/u/qt7/xeq", "/u/qt7/sys_data/files", "/u/qt7/run_data/tip",
        "/u/qt7/run_data/alignment", "/u/qt7/run_data/merge", "/u/qt7/run_data/table"})
    if (const int error = make_directories(folder)) return error_of(error, folder);
  constexpr const char* kSettings = "/u/qt7/sys_data/files/sysconfed.bin";
  if (file_size(kSettings) <= 0)
    if (const int error = copy_file(kSettings, "/u/qt7/sys_data/files/Dsysconfed.bin"))
      return error_of(error, kSettings);
  if (run_place() == kAtMachine) await_server();
  if (const int error = GuiInter(INITSYS)) return error_of(error);
  if (const int error = make_part(program.name)) return error_of(error, program.path);
  if (const int error = bring_files_along(program.path, program.name))
    return error_of(error, program.path);
  program.system_path = GetNameRTL(-1);
  if (const int error = take_text(program.path, program.system_path))
    return error_of(error, program.path);
  if (const int error = fpxvaltalk(CCSENDACTIVE)) return error_of(error);
  cv()->LearnMode = kExecuteMode;
  XdvPassthru = kExecuteProgram;  // as if the operator shell had asked
  for (const int request : {RESETALL, RESETTREE})
    if (const int error = GuiInter(request)) return error_of(error);
  const ProgramError error = compile(subroutines, program);
  return error.code ? error : execute(subroutines, program);
}

}  // namespace

void register_runner_handlers() {
  static bool registered = false;
  if (std::exchange(registered, true)) return;
  register_interpreter_handlers();
  register_measuring_handlers();
  register_report_handlers();
  register_printer_handlers();
  plot::register_plot_handlers();
  cad::register_cad_handlers();
  register_statistics_handlers();
  register_merge_handlers();
  register_translate_commands(current_drawing_plot());
  contour::register_contour_handlers();
}

ProgramError run_program(const std::string& text_path,
                         const std::vector<std::string>& subroutine_paths, RunPlace place) {
  XdvName = place == kAtDesk ? kNoController : 0;
  chosen_place = place;
  register_runner_handlers();
  print_on_console();
  done_pause_ms() = 0;
  SourceText program{text_path, program_name(text_path), {}};
  std::vector<SourceText> subroutines;
  for (const std::string& path : subroutine_paths)
    subroutines.push_back({path, program_name(path), {}});
  const ProgramError error = run(subroutines, program);
  const ProgramError lost_output = error_of(kErrWrite, text_path);  // while the texts are loaded
  tell_controller(CCSENDIDLE);
  last_request(CLEANUP);
  const bool printed = std::fflush(stdout) == 0 && !std::ferror(stdout);
  return error.code || printed ? error : lost_output;
}

RunPlace run_place() { return chosen_place; }

}  // namespace qt7
