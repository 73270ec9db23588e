#include "qt7/screens/execute/text_area.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/printer_escapes.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/macro/keyboard_entry.h"

namespace qt7 {
namespace {

constexpr unsigned long kDrawEvery_ms = 40;
constexpr int kWrittenText = 1611;
constexpr std::size_t kPageLines = 20;

struct TextArea {
  Widget text = nullptr;
  std::string waiting;
  std::string written;  // while something is learned
  bool just_drawn = false;
} area;

void draw_waiting(XtPointer = nullptr, XtIntervalId* = nullptr) {
  area.just_drawn = !area.waiting.empty();
  if (!area.just_drawn) return;
  show_end_of_text();
  x_share_room();
  XtAppAddTimeOut(toolkit().context, kDrawEvery_ms, draw_waiting, nullptr);
}

// A page ends between two blocks of lines where that is possible.
std::string take_page(std::string& text) {
  std::size_t end = 0, block_end = 0;
  for (std::size_t line = 0; line < kPageLines && end < text.size(); ++line) {
    end = std::min(text.find('\n', end), text.size() - 1) + 1;
    if (text.substr(end).starts_with('\n')) block_end = end;
  }
  if (end < text.size() && block_end) end = block_end;
  std::string page = text.substr(0, end);
  text.erase(0, std::min(text.find_first_not_of('\n', end), text.size()));
  return page;
}

void show_pages(std::string text) {
  const std::string page = take_page(text);
  show_page(GetTextPtr(kText20, kWrittenText), page, !text.empty(), [text](int letter) {
    letter == kAnswerOk && !text.empty() ? show_pages(text) : focus_keyed_line();
  });
}

void show_written_text() {
  std::string text = without_escapes(std::exchange(area.written, {}));
  text.erase(0, std::min(text.find_first_not_of('\n'), text.size()));
  text.erase(text.find_last_not_of(" \n") + 1);
  if (learning() && !text.empty()) show_pages(text);
}

// The area itself isn't seen then.
void keep_for_learner(std::string_view text) {
  if (!learning() || text.empty()) return;
  area.written += text;
  add_hook_callback(QT_LEAVE, "written text", [](int32_t, int result) {
    AddCall("written text", show_written_text);  // when the step has left its screens
    return result;
  });
}

}  // namespace

void text_area_create(Widget text) {
  area = {};
  area.text = text;
  text_vColor(text, "SBExecText", kGray, kWhite);
  text_hColor(text, "SBExecText", kGray, kWhite);
  hide_needless_bars(text);
}

int TextScreen(std::string_view text) {
  area.waiting.clear();
  keep_for_learner(text);
  text_set(area.text, text);
  x_share_room();
  XmTextSetInsertionPosition(area.text, XmTextGetLastPosition(area.text));
  return 0;
}

int append_text(std::string_view text) {
  area.waiting += text;
  keep_for_learner(text);
  if (!area.just_drawn) draw_waiting();
  return 0;
}

void show_end_of_text() { text_append(area.text, std::exchange(area.waiting, {})); }

int height_of_text() {
  constexpr int kMargins = 16;  // the empty last line leaves room for a scroll bar
  if (XmTextGetLastPosition(area.text) == 0) return 0;
  int lines = 0;
  XtVaGetValues(area.text, XmNtotalLines, &lines, nullptr);
  return lines * line_height(window_font(kFixed14)) + scaled(kMargins);
}

}  // namespace qt7
