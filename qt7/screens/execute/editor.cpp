#include "qt7/screens/execute/editor.h"

#include <X11/Intrinsic.h>
#include <signal.h>
#include <sys/wait.h>

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/keyboard.h"
#include "qt7/interpreter/commands/external_program.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/screens/run/run_record.h"

namespace qt7 {
namespace {

constexpr const char* kEditor = "/u/qt7/shell/dovi";
constexpr const char* kKeptText = "/u/tmp/kept_text";  // where the script says what it has kept
constexpr int kNotStarted = 127;                       // how a shell says that it found no program
constexpr int kNoEditor = 796, kEditorFailed = 797, kTextWasGone = 798;
constexpr unsigned long kLookEvery_ms = 100;

struct RunningEditor {
  pid_t process = -1;
  int status = 0;
  XtIntervalId timer = 0;
} editor;

void warn(int text, std::string_view subject) {
  manage(toolkit().mainwin, true);
  MsgeWarning("EDITOR", GetTextPtr(kText20, text) + "\n" + std::string(subject));
}

bool has_lines(const std::string& file, std::string& text) {
  return read_file(file, text) == 0 && text.find_first_not_of(" \t\r\n") != text.npos;
}

void look_for_end(XtPointer, XtIntervalId*);

void look_later() {
  editor.timer = XtAppAddTimeOut(toolkit().context, kLookEvery_ms, look_for_end, nullptr);
}

void look_for_end(XtPointer, XtIntervalId*) {
  editor.timer = 0;
  if (waitpid(editor.process, &editor.status, WNOHANG) == 0) return look_later();
  editor.process = -1;
  WaitSet("EditScreen", 0, true);
}

int wait_for_editor() {
  look_later();  // not at once: an end that comes before the wait has begun would end another one
  const int result = WaitLoop("EditScreen", false);
  if (editor.timer) XtRemoveTimeOut(editor.timer);
  editor.timer = 0;
  if (editor.process < 0) return result;
  kill(editor.process, SIGTERM);  // the run was ended; the script keeps what was saved
  waitpid(editor.process, &editor.status, 0);
  return result;
}

// Every kind of editor is opened by the one script.
int NewEdit(const std::string& file) {
  (void)remove_file(kKeptText);
  editor = {start_program(kEditor, {kEditor, real_path(file)})};
  if (editor.process <= 0) return warn(kNoEditor, kEditor), 0;
  leave_keyboard();
  const int result = wait_for_editor();
  if (result || editor.status == 0) return result;
  const bool missing = WIFEXITED(editor.status) && WEXITSTATUS(editor.status) == kNotStarted;
  std::string copy;
  const bool has_copy = !missing && read_file(kKeptText, copy) == 0;
  warn(missing ? kNoEditor : kEditorFailed, has_copy ? copy : kEditor);
  return 0;
}

int run_editor(const std::string& file) {
  manage(toolkit().mainwin, false);
  int result = 0;
  if (!Usespawnhelp(kAsEditor, {&file, 1})) result = xq.terminated ? kErrAborted : NewEdit(file);
  manage(toolkit().mainwin, true);
  return result;
}

}  // namespace

int EditScreen(std::string_view path, std::string_view line, const char* caller) {
  const std::string file(path), at(line);
  mp(3, ">ENTER> EditScreen(file=%s, line=%s, from=%s)\n", file.c_str(), at.c_str(), caller);
  std::string before, after;
  const bool had_lines = has_lines(file, before);
  int result = run_editor(file);
  // Nobody edits a program away; compiling would now empty the stored program too.
  if (had_lines && !has_lines(file, after)) {
    if (const int error = replace_file(file, before)) result = error;
    if (result == 0) warn(kTextWasGone, file);
  } else if (const int error = keep_watched_text(file, after)) {
    mp(3, "EditScreen: no copy of the former text: %d\n", error);
  }
  mp(3, "<EXIT.< EditScreen(file=%s, line=%s, from=%s)\n", file.c_str(), at.c_str(), caller);
  return result;
}

}  // namespace qt7
