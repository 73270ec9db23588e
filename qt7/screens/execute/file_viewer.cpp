#include "qt7/screens/execute/file_viewer.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/printer_escapes.h"
#include "qt7/gui/toolkit/help/text_viewer.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/screens/common/question.h"

namespace qt7 {
namespace {

enum ViewerButton { kEscape = 1, kPrint = 2, kOkButton = 4 };
constexpr int kEscaped = 1, kNothingToShow = -1;
constexpr int kViewerPlace = 10;

Question question("Numeric Output");

void answer(bool ok) {
  question.command(ok ? kOkButton : kEscape, "Exit Numeric Output",
                   [ok] { question.answer(ok ? kOk : kErrAborted); })();
}

void print(const std::string& copy) {
  int error = kOk;
  question.command(kPrint, "FILE/COPY;",
                   [&] { error = SendToPrinter("FILE/COPY;", kPrintAndRemoveFile, copy); })();
  remove_file(copy);  // the spooler has its own by now
  if (error) msge_ok("", explained_error(error));
}

}  // namespace

int DisplayFile(std::string_view path, std::string_view title) {
  std::string text;  // for the journal
  if (read_file(path, text)) return kNothingToShow;
  Widget viewer = make_text_viewer({.path = std::string(path),
                                    .title = std::string(title),
                                    .print = print,
                                    .answered = answer,
                                    .has_escape = true});
  if (!viewer) return kNothingToShow;
  question.print_key = question.done_key = [] { answer(true); };
  const int result = question.ask(without_escapes(text), [viewer] {
    widget_push(viewer, window_cursor(kHandCursor), kViewerPlace, kViewerPlace);
    focus_text_viewer();
    return kOk;
  });
  widget_pop_with_those_above(viewer);
  close_text_viewer();
  return result == kOk ? kOk : kEscaped;
}

}  // namespace qt7
