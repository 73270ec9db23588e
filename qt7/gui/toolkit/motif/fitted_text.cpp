#include "qt7/gui/toolkit/motif/fitted_text.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <map>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/toolkit/motif/labels.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostLetters = 400;  // no line on any screen holds more
constexpr int kClickForMore = 657;

struct Fitted {
  std::string text;
  WindowFont largest = kFont14;
  int width = 0, height = 0;  // of the room that it was fitted to
  std::size_t page = 0;       // of a text that is too long even in the smallest type
};
std::map<Widget, Fitted> fitted;

// How many letters from the line's start fit; at least one.
std::size_t fitting_letters(std::string_view line, XmFontList font, int width) {
  std::size_t fits = 1, most = std::min(line.size(), kMostLetters);
  if (text_width(font, line.substr(0, most)) <= width) return most;
  while (fits < most) {
    const std::size_t tried = (fits + most + 1) / 2;
    if (text_width(font, line.substr(0, tried)) <= width)
      fits = tried;
    else
      most = tried - 1;
  }
  return fits;
}

// The last line of a page says how to get the next; after the last page comes the first.
std::string page_of(const std::string& wrapped, int room_lines, std::size_t& page) {
  const auto lines = split_lines(wrapped);
  if (room_lines < 2 || std::ssize(lines) <= room_lines) return page = 0, wrapped;
  const std::size_t on_page = room_lines - 1, pages = (lines.size() + on_page - 1) / on_page;
  page %= pages;
  std::string shown;
  for (std::size_t i = page * on_page; i < std::min((page + 1) * on_page, lines.size()); ++i)
    shown.append(lines[i]) += '\n';
  return shown + format_text("(%zu/%zu) ", page + 1, pages) + GetTextPtr(kText20, kClickForMore);
}

void fit(Widget label, Fitted& kept) {
  Dimension width = 0, height = 0, margin_width = 0, margin_height = 0, left = 0, right = 0;
  XtVaGetValues(label, XmNwidth, &width, XmNheight, &height, XmNmarginWidth, &margin_width,
                XmNmarginHeight, &margin_height, XmNmarginLeft, &left, XmNmarginRight, &right,
                nullptr);
  constexpr int kShadows = 4, kLeastWidth = 100;  // a label that was never shown has no size yet
  const int room_width = std::max(width - 2 * margin_width - left - right - kShadows, kLeastWidth);
  const int room_height = height - 2 * margin_height;
  if (room_width == kept.width && room_height == kept.height) return;
  kept.width = room_width;
  kept.height = room_height;
  int font = kept.largest;
  while (font != kFont10 && font != kFixed10 &&
         wrapped_height(kept.text, window_font(font), room_width) > room_height)
    --font;
  const std::string lines =
      page_of(wrap_to_width(kept.text, window_font(font), room_width),
              room_height / std::max(line_height(window_font(font)), 1), kept.page);
  XtVaSetValues(label, XmNlabelType, XmSTRING, XmNrenderTable, window_font(font), XmNlabelString,
                xms_OneStringLtoR(lines), nullptr);
}

void turn_page(Widget label, XtPointer, XEvent*, Boolean*) {
  Fitted& kept = fitted[label];
  kept = {.text = kept.text, .largest = kept.largest, .page = kept.page + 1};
  fit(label, kept);
}

void follow_size(Widget label) {
  XtVaSetValues(label, XmNrecomputeSize, False, nullptr);
  XtAddEventHandler(
      label, StructureNotifyMask, False,
      [](Widget changed, XtPointer, XEvent*, Boolean*) { fit(changed, fitted[changed]); }, nullptr);
  XtAddEventHandler(label, ButtonPressMask, False, turn_page, nullptr);
  XtAddCallback(
      label, XmNdestroyCallback, [](Widget gone, XtPointer, XtPointer) { fitted.erase(gone); },
      nullptr);
}

}  // namespace

void show_fitted(Widget label, std::string_view text, WindowFont largest) {
  if (!label) return;
  if (!fitted.contains(label)) follow_size(label);
  fit(label, fitted[label] = {std::string(text), largest});
}

bool page_was_turned(Widget label) {
  const auto found = fitted.find(label);
  return found != fitted.end() && found->second.page != 0;
}

std::string wrap_to_width(std::string_view text, XmFontList font, int width) {
  std::string wrapped;
  for (std::string_view line : split_lines(text)) {
    do {
      std::size_t end = fitting_letters(line, font, width), next = end;
      if (end < line.size()) {
        const std::size_t blank = line.rfind(' ', end), stroke = line.rfind('/', end - 1);
        if (blank != line.npos && line.find_first_not_of(' ') < blank)
          end = blank, next = blank + 1;
        else if (stroke != line.npos && stroke > 0)
          end = next = stroke + 1;
      }
      wrapped.append(line.substr(0, end)) += '\n';
      line.remove_prefix(next);
    } while (!line.empty());
  }
  wrapped.resize(wrapped.find_last_not_of('\n') + 1);
  return wrapped;
}

int wrapped_height(std::string_view text, XmFontList font, int width) {
  const std::string lines = wrap_to_width(text, font, width);
  return (static_cast<int>(std::ranges::count(lines, '\n')) + 1) * line_height(font);
}

std::string keep_columns(std::string_view text, XmFontList font) {
  const int column = text_width(font, "0");
  const int blank = std::max(text_width(font, "0 0") - 2 * column, 1);
  std::string result;
  for (const std::string_view line : split_lines(text)) {
    std::string shown;
    for (std::size_t at = 0; at < line.size();) {
      const std::size_t gap = std::min(line.find("  ", at), line.size());
      shown += line.substr(at, gap - at);
      at = line.find_first_not_of(' ', gap);
      if (at == line.npos) break;
      const int missing = static_cast<int>(at) * column - text_width(font, shown);
      shown.append(std::max((missing + blank / 2) / blank, 2), ' ');
    }
    result += shown + '\n';
  }
  return result;
}

}  // namespace qt7
