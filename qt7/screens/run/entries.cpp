#include "qt7/screens/run/entries.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/log.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/results/rules/report_state.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/run_loop.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/screens/run/run_window.h"

namespace qt7 {
namespace {

constexpr int kAllFunctions = 15;

void begin_at(int64_t position) {
  xq.offset[SubLevel] = position;
  set_block_position(position);
}

void queue_execution() {
  run_window().AddCall("x_loop", [] { x_loop(xq.request); });
}

void queue_learning(const char* name, void (Corrections::*loop)(RunRequest&)) {
  run_window().AddCall(name, [loop] { (the_corrections().*loop)(xq.request); });
}

void run_profile(const char* name, char mode, bool with_screen) {
  const WindowBusy busy(name);
  RunWindow& window = run_window();
  cv()->LearnMode = kExecuteMode;
  set_block_flags(kBlocksRun);
  window.xset_func(kAllFunctions, 0);
  if (with_screen) {
    window.x_down(name);
    window.TextScreen("");
    window.show("x_FORM");
  }
  begin_at(0);
  xq.kind = mode == 'A' ? kRunAppendedProfile : kRunProfile;
  xq.request = {kExecuteProgramStep, kNoAction, xq.request.from, with_screen};
  queue_execution();
}

void run_from_learning(const char* name, int mode, int kind, RunRequest request) {
  const WindowBusy busy(name);
  cv()->LearnMode = mode;
  set_block_position(gm->co.CommOffset);
  xq.kind = kind;
  xq.request = request;
  queue_learning("a_entry", &Corrections::a_entry);
}

int compile_if_changed() { return SetNeedPreprocess(2) ? kCompileText : 0; }

}  // namespace

void x_entry() {
  if (cv()->LearnMode == kIdleMode) return;  // the server has ended it already
  const WindowBusy busy("x_entry");
  RunWindow& window = run_window();
  cv()->LearnMode = kExecuteMode;
  set_block_flags(kBlocksRun);
  llf_backup("x_entry");
  window.xset_func(kAllFunctions, 0);
  window.x_down("x_entry");
  window.TextScreen("");
  window.show("x_FORM");
  window.qt7_up(false);
  begin_at(0);
  xq.kind = kRunProgram;
  xq.request = {kResetTree | kResetAll | kCompileText | kExecuteProgramStep, kNoAction,
                xq.request.from, true};
  queue_execution();
}

void append_entry() {
  const WindowBusy busy("append_entry");
  RunWindow& window = run_window();
  cv()->LearnMode = kAppendMode;
  set_block_flags(block_flags() | kBlocksRun);
  llf_backup("append_entry");
  forget_confirmed_nominals();
  window.xset_func(kAllFunctions, 0);
  window.TextScreen("");
  window.x_down("append_entry");
  window.show("append_entry");
  window.qt7_up(true);
  begin_at(0);
  xq.kind = kRunAndAppend;
  xq.request = {kResetTree | kResetAll | kCompileText, kNoAction, xq.request.from, true};
  queue_learning("a_loop", &Corrections::a_loop);
}

void eos_entry() {
  run_from_learning("eos_entry", kAppendMode, kRunEndOfSubroutine,
                    {0, kNoAction, gm->co.CommOffset, true});
}

void executesub_entry() {
  run_from_learning("executesub_entry", kExecuteMode, kRunSubroutine,
                    {kExecuteProgramStep, kNoAction, gm->co.CommOffset, true});
}

void executeprofile_entry(char mode) { run_profile("executeprofile_entry", mode, true); }
void noxeqprofile_entry(char mode) { run_profile("noxeqprofile_entry", mode, false); }

int executellf_entry() {
  run_from_learning("executellf_entry", kAppendMode, kRunText,
                    {compile_if_changed(), kNoAction, 0, true});
  return 1;
}

int executeeditor_entry(std::string_view argument) {
  set_block_flags(argument.starts_with('B') ? kEditBlocks : 0);
  run_from_learning("executeditor_entry", kAppendMode, kRunEditor,
                    {compile_if_changed(), kEditProgram, 0, true});
  return 1;
}

void llf_backup(const char* caller) {
  const std::string path = GetNameRTL(-1);
  mp(3, "llf_backup: %s, %s\n", caller, path.c_str());
  watch_program_text(path);
}

}  // namespace qt7
