#include "qt7/screens/execute/editor.h"

#include <X11/Intrinsic.h>
#include <signal.h>
#include <sys/wait.h>

#include <cerrno>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/wait_loop.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/ipc/processes.h"

namespace qt7 {
namespace {

constexpr const char* kEditor = "/u/qt7/shell/dovi";
constexpr int kNotStarted = 127;  // how a shell says that it found no program
constexpr unsigned long kLookEvery_ms = 100;

struct RunningEditor {
  pid_t process = -1;
  int status = 0;
  XtIntervalId timer = 0;
} editor;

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
  kill(editor.process, SIGTERM);  // the run was ended meanwhile
  waitpid(editor.process, &editor.status, 0);
  return result;
}

}  // namespace

int EditScreen(std::string_view path, std::string_view line, const char* caller) {
  const std::string file(path), at(line);
  mp(3, ">ENTER> EditScreen(file=%s, line=%s, from=%s)\n", file.c_str(), at.c_str(), caller);
  editor = {start_program(kEditor, {kEditor, real_path(path)})};
  int result = kErrSystem;
  if (editor.process > 0) {
    manage(toolkit().mainwin, false);
    // Without a window manager the editor gets the keys only while nobody holds the focus.
    XSetInputFocus(toolkit().display, PointerRoot, RevertToPointerRoot, CurrentTime);
    result = wait_for_editor();
    manage(toolkit().mainwin, true);
    if (WIFEXITED(editor.status) && WEXITSTATUS(editor.status) == kNotStarted) result = kErrSystem;
  }
  if (result == kErrSystem) {
    error_details().system_error = ENOENT;
    MsgeWarning("XEQ_ERROR", GetError(kErrOpen) + "\n" + kEditor);
  }
  mp(3, "<EXIT.< EditScreen(file=%s, line=%s, from=%s)\n", file.c_str(), at.c_str(), caller);
  return result;
}

}  // namespace qt7
