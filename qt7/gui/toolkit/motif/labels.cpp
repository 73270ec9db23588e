#include "qt7/gui/toolkit/motif/labels.h"

#include <Xm/XmAll.h>

#include <algorithm>

#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestVerticalText = 103;

void set_string(Widget widget, XmString string) {
  XtVaSetValues(widget, XmNlabelType, has_caption(widget) ? XmPIXMAP_AND_STRING : XmSTRING,
                XmNlabelString, string, nullptr);
  XmStringFree(string);
}

// A single line: fonts draw line ends as boxes.
XmString one_segment(std::string_view text) {
  std::string line(text.substr(0, text.find_first_of("\r\n")));
  return XmStringCreate(line.data(), const_cast<char*>(XmFONTLIST_DEFAULT_TAG));
}

XmString with_lines(std::string_view text) {
  return XmStringCreateLtoR(std::string(text).data(), const_cast<char*>(XmFONTLIST_DEFAULT_TAG));
}

XmString replace_kept(XmString& kept, XmString next) {
  if (kept) XmStringFree(kept);
  return kept = next;
}

}  // namespace

void LabelSetString(Widget widget, std::string_view text) {
  if (widget) set_string(widget, one_segment(text));
}

void LabelSetStringLtoR(Widget widget, std::string_view text) {
  if (widget) set_string(widget, with_lines(text));
}

std::string vertical_text(std::string_view text, bool two_byte_characters) {
  std::string down;
  for (std::size_t i = 0; i < text.size(); ++i) {
    down += text[i];
    if (two_byte_characters && (text[i] & 0x80) && i + 1 < text.size()) down += text[++i];
    down += two_byte_characters ? "\n\n" : "\n";
  }
  return down.substr(0, kLongestVerticalText);
}

void LabelSetStringVertical(Widget widget, std::string_view text) {
  LabelSetStringLtoR(widget, vertical_text(text, toolkit().language == kJapaneseInterface));
}

void LabelSetPixmap(Widget widget, Pixmap picture, int width, int height) {
  if (!widget) return;
  XtVaSetValues(widget, XmNlabelType, has_caption(widget) ? XmPIXMAP_AND_STRING : XmPIXMAP,
                XmNlabelPixmap, picture, nullptr);
  if (width) XtVaSetValues(widget, XmNwidth, width, nullptr);
  if (height) XtVaSetValues(widget, XmNheight, height, nullptr);
}

void SetGrayInsensitive(Widget widget, std::string_view color_class) {
  XtSetSensitive(widget, False);
  SetLabelFGBG(widget, color_class, kReplaceLabel, kWhite, kGray);
}

std::string xms_value(XmString string) {
  XmStringContext context;
  char* text = nullptr;
  XmStringCharSet charset = nullptr;
  XmStringDirection direction;
  Boolean separator;
  std::string value;
  bool found = false;
  if (string && XmStringInitContext(&context, string)) {
    found = XmStringGetNextSegment(context, &text, &charset, &direction, &separator) && text;
    if (found) value = text;
    XtFree(text);
    XtFree(charset);
    XmStringFreeContext(context);
  }
  if (!found) error("xms_value:XmStringGetNextSegment");
  return value;
}

XmString xms_OneString(std::string_view text) {
  static XmString kept = nullptr;
  return replace_kept(kept, one_segment(text));
}

XmString xms_OneStringLtoR(std::string_view text) {
  static XmString kept = nullptr;
  return replace_kept(kept, with_lines(text));
}

}  // namespace qt7
