#include "qt7/gui/frame/macro_error.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

constexpr std::size_t kShownLength = 44;
constexpr const char* kHelp = "MACROERR";

enum Kind { kNothing, kErrorText, kMacroLine, kCommand, kMessage };

struct PendingError {
  Kind kind = kNothing;
  std::string filename, errline, message;
  int line = 0;
  int code = 0;
  Co record;
  bool pending = false, fatal = false;
};
PendingError merr;

void record(Kind kind, int line, int code) {
  // What the interpreter has to say about a fatal error says more than the code's text.
  const std::string collected = PopAllErrors();
  merr.kind = kind;
  merr.line = line;
  merr.message = IsFatal(code) && !collected.empty() ? collected : explained_error(code);
  merr.code = code;
  merr.pending = true;
}

std::string shown_text() {
  const std::string line = std::to_string(merr.line);
  const std::string macro_line = merr.errline.substr(0, kShownLength);
  if (merr.kind == kMacroLine)
    return (merr.fatal ? ">> FATAL.." : ">> ") + merr.filename + "[" + line + "] <<\n\n" +
           macro_line + "\n" + merr.message + "\n";
  if (merr.kind == kErrorText)
    return (merr.fatal ? ">> FATAL <<\n\n" : ">> ERROR <<\n\n") + merr.message;
  return merr.message;
}

int show_when_failed(int result) {
  if (result >= 0 || result == kErrAborted) return result;
  if (result != merr.code) merr_set(result);  // a module failed while the frame went
  return merr_display(result);
}

[[noreturn]] void end_process(int code) {
  std::fprintf(stderr, "QT7: exit %d\n", code);
  lprintf(0, "QT7: exit %d\n", code);
  std::fflush(nullptr);
  // Callbacks of the toolkit may be under way, and must not find their data destroyed.
  std::_Exit(0);
}

}  // namespace

void merr_set(int code) {
  mp(3, "%s: %d\n", "merr_set", code);
  const MacroFrame* frame = top_frame();
  if (!frame || !frame->isMacro()) return record(kErrorText, 0, code);
  record(kMacroLine, frame->line, code);
  merr.filename = *frame->filename;
  merr.errline = frame->lines && frame->line > 0 ? frame->lines->lines[frame->line - 1] : "";
}

void merr_set_errno(int code) {
  mp(3, "merr_set_errno: %d\n", code);
  record(kErrorText, 0, code);
}

void merr_set_fatal(int code) {
  mp(3, "merr_set_fatal: %d\n", code);
  merr.fatal = true;
  const bool has_its_place = merr.pending && merr.kind == kMacroLine && merr.code == code;
  if (!has_its_place) merr_set_errno(code);
}

void merr_set_msg(std::string_view text) {
  mp(3, "merr_set_msg: %s\n", std::string(text).c_str());
  record(kMessage, 0, merr.code);
  merr.message = text;
}

void merr_set_pcd(const Co& co, int code) {
  mp(3, "merr_set_pcd: %d\n", code);
  record(kCommand, merr.line, code);
  merr.record = co;
}

int merr_display(int code) {
  if (!merr.pending) return code;
  merr.pending = false;
  mp(3, "%s[%d]: %s\n", "merr_display", merr.kind, merr.message.c_str());
  if (!MsgeIsReady()) {
    std::fprintf(stderr, "QT7: %s\n", merr.message.c_str());
    lprintf(0, "QT7: %s\n", merr.message.c_str());
    return code;
  }
  SetButtonPressEvent(true);  // clicks are refused while the hooks run
  if (merr.kind == kCommand) {
    MsgePCD(kHelp, merr.record, merr.filename, merr.code);
  } else {
    msge_ok(kHelp, shown_text());
  }
  return code;
}

int merr_display_pcd(const Co& co, int code) {
  merr_set_pcd(co, code);
  return merr_display(code);
}

void print_merr(const char* caller) {
  if (caller) mp(3, "print_merr: %s, %s\n", caller, merr.filename.c_str());
  mp(3, "        [%d] %s\n", merr.line, merr.errline.c_str());
}

int merr_hook(int32_t command, int result, int32_t& subscription) {
  switch (command) {
    case QT_STARTUP:
      subscription = QT_FIN | QT_NEW | QT_DEL | QT_LEAVE | QT_EXIT;
      return result;
    case QT_NEW:
      merr.pending = false;
      merr.code = 0;
      return result;
    case QT_DEL:
      return show_when_failed(result);
    case QT_LEAVE:
      show_when_failed(result);
      if (learning()) m_down("merr_leave");
      return result;
    case QT_FIN:
    case QT_EXIT:
      end_process(result);
  }
  return result;
}

}  // namespace qt7
