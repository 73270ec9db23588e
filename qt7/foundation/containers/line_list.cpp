#include "qt7/foundation/containers/line_list.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/text.h"

namespace qt7 {

int bline_init(std::unique_ptr<bline>& list) {
  list = std::make_unique<bline>();
  return kOk;
}

int bline_file(std::unique_ptr<bline>& list, std::string_view path, void (*StartMacro)()) {
  lprintf(trace::kLevel, "bline_file: %.*s\n", static_cast<int>(path.size()), path.data());
  std::string text;
  if (read_file(path, text) != kOk) return kErrOpen;
  lprintf(trace::kLevel, "bline_init: OK\n");
  bline_init(list);
  if (StartMacro) StartMacro();
  for (std::size_t start = 0; start < text.size();) {
    const std::size_t end = std::min(text.find('\n', start), text.size());
    bline_ainsert(*list, std::string_view(text).substr(start, end - start));
    start = end + 1;
  }
  if (list->lines.empty()) list.reset();
  bline_rewind(list.get());
  return kOk;
}

void bline_free(bline& list) { list = {}; }

void bline_fin(std::unique_ptr<bline>& list) { list.reset(); }

int bline_ainsert(bline& list, std::string_view text) {
  text = StripLeading(text);
  text = text.substr(0, text.find_last_not_of("\r\n") + 1);
  std::string line(text);
  // Either would hide the rest of the line from those who read it.
  std::ranges::replace(line, '\0', ' ');
  std::ranges::replace(line, '\r', ' ');
  const std::size_t place = std::min(list.cursor + 1, list.lines.size());
  list.lines.emplace(list.lines.begin() + static_cast<std::ptrdiff_t>(place), std::move(line));
  list.cursor = place;
  return kOk;
}

void bline_rewind(bline* list) {
  if (list) list->cursor = 0;
}

const char* bline_next(bline* list) {
  if (!list || list->cursor >= list->lines.size()) return nullptr;
  return list->lines[list->cursor++].c_str();
}

const char* bline_prev(bline* list) {
  if (!list) return nullptr;
  const char* text =
      list->cursor < list->lines.size() ? list->lines[list->cursor].c_str() : nullptr;
  list->cursor = list->cursor > 0 ? list->cursor - 1 : list->lines.size();
  return text;
}

int bline_lineno(const bline* list) {
  if (!list) return 0;
  return static_cast<int>(list->cursor > 0 ? list->cursor : list->lines.size() + 1);
}

void bline_jumplineno(bline* list, int n) {
  if (list) list->cursor = std::min<std::size_t>(std::max(n, 1) - 1, list->lines.size());
}

}  // namespace qt7
