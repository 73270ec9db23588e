#include "qt7/screens/execute/text_area.h"

#include <Xm/XmAll.h>

#include <string>
#include <utility>

#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {
namespace {

constexpr unsigned long kDrawEvery_ms = 40;

struct TextArea {
  Widget text = nullptr;
  std::string waiting;
  bool just_drawn = false;
} area;

void draw_waiting(XtPointer = nullptr, XtIntervalId* = nullptr) {
  area.just_drawn = !area.waiting.empty();
  if (!area.just_drawn) return;
  show_end_of_text();
  x_share_room();
  XtAppAddTimeOut(toolkit().context, kDrawEvery_ms, draw_waiting, nullptr);
}

}  // namespace

void text_area_create(Widget text) {
  area = {text, {}, false};
  text_vColor(text, "SBExecText", kGray, kWhite);
  text_hColor(text, "SBExecText", kGray, kWhite);
  hide_needless_bars(text);
}

int TextScreen(std::string_view text) {
  area.waiting.clear();
  text_set(area.text, text);
  x_share_room();
  XmTextSetInsertionPosition(area.text, XmTextGetLastPosition(area.text));
  return 0;
}

int append_text(std::string_view text) {
  area.waiting += text;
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
