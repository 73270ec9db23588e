#include "qt7/screens/common/scroll_text.h"

#include <Xm/XmAll.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"

namespace qt7 {
namespace {

constexpr int kBarWidth = 35;
constexpr std::size_t kMostLines = 1'000'000;
constexpr long kMostBytes = 256L << 20;  // a device may never end

}  // namespace

void ScrollText::create(Widget text, Widget bar, int rows, int columns) {
  text_ = text, bar_ = bar, rows_ = rows, columns_ = columns;
  XtVaSetValues(text, XmNmarginWidth, scaled(4), XmNmarginHeight, scaled(4), nullptr);
  XtVaSetValues(bar, XmNwidth, scaled(kBarWidth), nullptr);
  for (const char* list : {XmNvalueChangedCallback, XmNdragCallback})
    on_callback(bar, list, [this](void* reason) {
      set_value(static_cast<XmScrollBarCallbackStruct*>(reason)->value);
    });
  XtAddEventHandler(
      text, ButtonPressMask, False,
      [](Widget, XtPointer data, XEvent* event, Boolean*) {
        auto& view = *static_cast<ScrollText*>(data);
        if (event->xbutton.button == Button4) view.set_value(view.first_row_ - 1);
        if (event->xbutton.button == Button5) view.set_value(view.first_row_ + 1);
      },
      this);
}

void ScrollText::close() {
  file_.reset();
  addresses_ = std::vector<long>();
  lines_.clear();
}

int ScrollText::show_file(std::string_view path) {
  close();
  if (struct stat kind; stat(real_path(path).c_str(), &kind) == 0 && !S_ISREG(kind.st_mode))
    return kErrRead;  // a pipe would block the window
  file_.reset(fopen(real_path(path).c_str(), "re"));
  if (!file_) return errno == ENOENT || errno == ENOTDIR ? kErrFileMissing : kErrRead;
  int previous = '\n';
  for (long address = 0; address < kMostBytes && addresses_.size() < kMostLines; ++address) {
    const int letter = getc_unlocked(file_.get());
    if (letter == EOF) break;
    if (previous == '\n') addresses_.push_back(address);
    previous = letter;
  }
  if (ferror(file_.get())) return close(), kErrRead;
  manage();
  return kOk;
}

void ScrollText::show_text(std::string_view text) {
  close();
  while (!text.empty()) {
    std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
    std::size_t next = end + (text.substr(end).starts_with("\r\n") ? 2 : 1);
    if (end > static_cast<std::size_t>(columns_)) {
      const std::size_t blank = text.rfind(' ', columns_);
      end = blank == text.npos ? columns_ : blank;
      next = blank == text.npos ? end : end + 1;
    }
    lines_.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(next, text.size()));
  }
  manage();
}

int ScrollText::total() const { return static_cast<int>(addresses_.size() + lines_.size()); }

void ScrollText::manage() {
  const int length = std::max(total(), 1);
  XtVaSetValues(bar_, XmNminimum, 1, XmNmaximum, length + 1, XmNsliderSize, std::min(rows_, length),
                XmNvalue, 1, XmNpageIncrement, rows_, nullptr);
  set_value(1);
}

std::string ScrollText::file_row(long address) const {
  std::string row(columns_, '\0');
  fseek(file_.get(), address, SEEK_SET);
  row.resize(fread(row.data(), 1, row.size(), file_.get()));
  row.resize(std::min(row.find('\n'), row.size()));
  std::erase(row, '\r');
  return row;
}

void ScrollText::set_value(int first_row) {
  first_row_ = std::clamp(first_row, 1, std::max(total() - rows_ + 1, 1));
  std::string window;
  for (int i = first_row_ - 1; i < std::min(first_row_ - 1 + rows_, total()); ++i) {
    if (i >= first_row_) window += '\n';
    window += file_ ? file_row(addresses_[i]) : lines_[i];
  }
  std::ranges::replace(window, '\0', ' ');
  text_set(text_, window);
  XtVaSetValues(bar_, XmNvalue, first_row_, nullptr);
}

}  // namespace qt7
