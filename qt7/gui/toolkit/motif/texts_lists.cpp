#include "qt7/gui/toolkit/motif/texts_lists.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>
#include <vector>

#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7 {
namespace {

constexpr int kWideScrollBar = 35;
char kRedLine[] = "red";

using Room = std::pair<Dimension, Dimension>;
struct ShownText {
  Room room;  // bars included
  bool shows_end = false;
};
std::map<Widget, ShownText> texts_with_hidden_bars;

Room room_of(Widget text) {
  Room room;
  XtVaGetValues(XtParent(text), XmNwidth, &room.first, XmNheight, &room.second, nullptr);
  return room;
}

Widget scroll_bar(Widget scrolled, const char* name) {
  return XtNameToWidget(XtParent(scrolled), name);
}

void set_width(Widget scrolled, int width) {
  if (Widget bar = scroll_bar(scrolled, "VertScrollBar"))
    XtVaSetValues(bar, XmNwidth, scaled(width), nullptr);
}

void color_bar(Widget bar, std::string_view color_class, int foreground, int background) {
  if (!bar) return;
  SetLabelFGBG(bar, color_class, kAddLabel, foreground, background);
}

// The lower bar may hide the very line for which it is needed. What a bar brings about hides none.
enum class Needless { kStay, kAreHidden };
void show_needed_bars(Widget text, Needless needless = Needless::kAreHidden) {
  for (const char* name : {"VertScrollBar", "HorScrollBar"}) {
    Widget bar = scroll_bar(text, name);
    if (!bar) continue;
    int least = 0, most = 0, shown = 0;
    XtVaGetValues(bar, XmNminimum, &least, XmNmaximum, &most, XmNsliderSize, &shown, nullptr);
    const bool is_needed = most - least > shown;
    if (is_needed || needless == Needless::kAreHidden) manage(bar, is_needed);
  }
}

void show_changed_text(Widget text, bool shows_end) {
  const auto shown = texts_with_hidden_bars.find(text);
  if (shown == texts_with_hidden_bars.end()) return;
  shown->second.shows_end = shows_end;
  show_needed_bars(text);
}

void text_resized(Widget text, XtPointer, XEvent*, Boolean*) {
  ShownText& shown = texts_with_hidden_bars[text];
  const Room room = room_of(text);
  const bool by_a_bar = std::exchange(shown.room, room) == room;
  if (by_a_bar && shown.shows_end) XmTextShowPosition(text, XmTextGetLastPosition(text));
  show_needed_bars(text, by_a_bar ? Needless::kStay : Needless::kAreHidden);
}

void focus_changed(Widget text, XtPointer gained, XtPointer) {
  if (gained)
    text_focus(text);
  else
    text_losingFocus(text);
}

std::string item_text(XmString item) {
  char* text = nullptr;
  std::string value;
  if (XmStringGetLtoR(item, const_cast<char*>(XmFONTLIST_DEFAULT_TAG), &text)) value = text;
  XtFree(text);
  return value;
}

// The list's font, with a second colour.
void offer_red(Widget list) {
  XmRenderTable font = nullptr;
  XtVaGetValues(list, XmNrenderTable, &font, nullptr);
  if (XmRendition present = XmRenderTableGetRendition(font, kRedLine))
    return XmRenditionFree(present);
  Arg colour;
  XtSetArg(colour, XmNrenditionForeground, palette_color(kRed));
  XmRendition red = XmRenditionCreate(list, kRedLine, &colour, 1);
  XmRenderTable both =
      XmRenderTableAddRenditions(XmRenderTableCopy(font, nullptr, 0), &red, 1, XmMERGE_NEW);
  XtVaSetValues(list, XmNrenderTable, both, nullptr);
  XmRenditionFree(red);
  XmRenderTableFree(both);
}

}  // namespace

void text_vFatter2(Widget text, int width) { set_width(text, width); }
void text_vFatter(Widget text) { set_width(text, kWideScrollBar); }
void list_vFatter(Widget list) { set_width(list, kWideScrollBar); }
void text_hFatter(Widget text) { text_hFatter2(text, kWideScrollBar); }

void text_hFatter2(Widget text, int height) {
  if (Widget bar = scroll_bar(text, "HorScrollBar"))
    XtVaSetValues(bar, XmNheight, scaled(height), nullptr);
}

void text_vColor(Widget text, std::string_view color_class, int foreground, int background) {
  color_bar(scroll_bar(text, "VertScrollBar"), color_class, foreground, background);
}

void text_hColor(Widget text, std::string_view color_class, int foreground, int background) {
  color_bar(scroll_bar(text, "HorScrollBar"), color_class, foreground, background);
}

void list_vColor(Widget list, std::string_view color_class, int foreground, int background) {
  text_vColor(list, color_class, foreground, background);
}

void hide_needless_bars(Widget text) {
  texts_with_hidden_bars[text];
  XtAddEventHandler(text, StructureNotifyMask, False, text_resized, nullptr);
  XtAddCallback(
      text, XmNdestroyCallback,
      [](Widget gone, XtPointer, XtPointer) { texts_with_hidden_bars.erase(gone); }, nullptr);
}

void text_AddFocus(Widget text, void*) {
  XtAddCallback(text, XmNfocusCallback, focus_changed, text);
  XtAddCallback(text, XmNlosingFocusCallback, focus_changed, nullptr);
}

void text_focus(Widget text) { SetLabelFGBG(text, "KeyinFocusIn", kReplaceLabel, kBlack, kYellow); }

void text_losingFocus(Widget text) {
  SetLabelFGBG(text, "KeyinField", kReplaceLabel, kWhite, kCyan);
}

std::string text_value(Widget text) {
  char* value = XmTextGetString(text);
  const std::string copy = value ? value : "";
  XtFree(value);
  return copy;
}

void text_set(Widget text, std::string_view value) {
  XmTextSetString(text, std::string(value).data());
  show_changed_text(text, false);
}

void text_append(Widget text, std::string_view added) {
  // Drawn once, not after the insertion and again after scrolling.
  XmTextDisableRedisplay(text);
  XmTextInsert(text, XmTextGetLastPosition(text), std::string(added).data());
  XmTextShowPosition(text, XmTextGetLastPosition(text));
  XmTextEnableRedisplay(text);
  show_changed_text(text, true);
}

const std::string& text_GetSelection(Widget text) {
  static std::string kept;
  if (!text || !(XmIsText(text) || XmIsTextField(text))) assertion_failed("x_text", 91);
  char* selected = XmIsText(text) ? XmTextGetSelection(text) : XmTextFieldGetSelection(text);
  kept = selected ? selected : "";
  XtFree(selected);
  return kept;
}

void ListAddItems(Widget list, std::span<const std::string> texts, int marker) {
  XtUnmanageChild(list);
  ListDeleteItems(list);
  std::vector<XmString> items, selected;
  for (const std::string& text : texts) {
    items.push_back(
        XmStringCreate(const_cast<char*>(text.c_str()), const_cast<char*>(XmFONTLIST_DEFAULT_TAG)));
    if (marker > 0 && text.size() > static_cast<std::size_t>(marker))
      selected.push_back(items.back());
  }
  XtVaSetValues(list, XmNitems, items.data(), XmNitemCount, static_cast<int>(items.size()),
                XmNselectedItems, selected.empty() ? nullptr : selected.data(),
                XmNselectedItemCount, static_cast<int>(selected.size()), nullptr);
  for (XmString item : items) XmStringFree(item);
  XtManageChild(list);
}

void ListShowText(Widget list, std::string_view text,
                  const std::function<bool(std::string_view line)>& is_red) {
  offer_red(list);
  std::vector<XmString> items;
  while (!text.empty()) {
    std::string line(text.substr(0, text.find('\n')));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    items.push_back(XmStringGenerate(line.data(), const_cast<char*>(XmFONTLIST_DEFAULT_TAG),
                                     XmCHARSET_TEXT, is_red(line) ? kRedLine : nullptr));
  }
  ListDeleteItems(list);
  XtVaSetValues(list, XmNitems, items.data(), XmNitemCount, static_cast<int>(items.size()),
                nullptr);
  for (XmString item : items) XmStringFree(item);
}

void ListDeleteItems(Widget list) {
  XmListDeselectAllItems(list);
  XmListDeleteAllItems(list);
}

int p_ListItemCount(Widget list) {
  int count = 0;
  XtVaGetValues(list, XmNitemCount, &count, nullptr);
  return count;
}

void ListGetItem(Widget list, const char* tag,
                 const std::function<void(const char* tag, std::string_view text)>& take,
                 void* reason) {
  std::string text;
  if (tag[0] == 'd' && reason) {
    text = item_text(static_cast<XmListCallbackStruct*>(reason)->item);
  } else {
    XmString* selected = nullptr;
    int count = 0;
    XtVaGetValues(list, XmNselectedItems, &selected, XmNselectedItemCount, &count, nullptr);
    if (count > 0) text = item_text(selected[0]);
  }
  take(tag, text);
}

int ListSetPos(Widget list, int p) {
  int top = 1, visible = 1;
  XtVaGetValues(list, XmNtopItemPosition, &top, XmNvisibleItemCount, &visible, nullptr);
  p = std::max(1, std::min(p, p_ListItemCount(list)));
  if (p < top)
    XmListSetPos(list, p);
  else if (p >= top + visible)
    XmListSetBottomPos(list, p);
  return p;
}

void ListSelectPos(Widget list, int p, bool notify) {
  XmListSelectPos(list, ListSetPos(list, p), notify);
}

int ListCenterPos(int p, int page, int row) {
  const int r = page > 0 ? p % page : 0;
  return std::max(1, r > row ? p - (r - row) : p - (row - r));
}

void take_secret_change(void* reason, std::string& secret, std::size_t longest, bool seen) {
  auto& change = *static_cast<XmTextVerifyCallbackStruct*>(reason);
  const std::string added(change.text->ptr ? change.text->ptr : "", change.text->length);
  const std::size_t start = std::min<std::size_t>(change.startPos, secret.size());
  std::string next = secret;
  next.replace(start, change.endPos - change.startPos, added);
  change.doit = next.size() <= longest &&
                std::ranges::all_of(added, [](char c) { return c >= ' ' && c <= '~'; });
  if (!change.doit) return;
  secret = next;
  if (!seen) std::fill_n(change.text->ptr, added.size(), '*');
}

}  // namespace qt7
