// A text file as a list of its lines, read with a cursor: how macros run.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

struct bline {
  std::vector<std::string> lines;
  std::size_t cursor = 0;  // lines.size() when it stands at no line
};

// An empty list: the given one with its lines gone, or a new one.
int bline_init(std::unique_ptr<bline>& list);
// Fills the list with a file's lines, however long they are; a file without lines leaves none. 0 or
// kErrOpen.
// StartMacro is called once the file is open: it empties the macro engine's numeric variables.
int bline_file(std::unique_ptr<bline>& list, std::string_view path, void (*StartMacro)() = nullptr);
void bline_free(bline& list);
void bline_fin(std::unique_ptr<bline>& list);

// Stores the text, without leading blanks and line end, after the cursor's line and moves there.
int bline_ainsert(bline& list, std::string_view text);

void bline_rewind(bline* list);
// The cursor's line, null when there is none; then the cursor moves on, or back.
const char* bline_next(bline* list);
const char* bline_prev(bline* list);
// Number of the line that bline_next gave last, from 1; the number of lines + 1 before the first.
int bline_lineno(const bline* list);
void bline_jumplineno(bline* list, int n);  // bline_next gives line n next

}  // namespace qt7
