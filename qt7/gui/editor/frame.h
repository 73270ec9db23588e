// An editor's window: a bar with page buttons and logo, a title, one page at a time, and a toolbar.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/editor/parts.h"
#include "qt7/gui/editor/texts.h"

namespace qt7::editor {

inline constexpr int kWidth = 770, kPageHeight = 415;

enum class Tool { kCancel, kHelp, kFirstPage, kPageUp, kPageDown, kLastPage, kSave, kPrint, kOk };

// An error has only OK. True for OK.
bool ShowMessage(std::string_view text, bool is_error);
inline void tell(std::string_view error) { ShowMessage(error, true); }
inline bool ask(std::string_view question) { return ShowMessage(question, false); }

class Frame {
 public:
  // program: its name in small letters. title_line: among the titles of all programs.
  Frame(int& argc, char** argv, const std::string& program, int title_line,
        const char* help_index = nullptr);

  void add_page_button(std::string_view color_class, std::string_view icon, std::string_view tip,
                       Action);
  Widget add_tool(Tool, Action);
  void add_help_file(const std::string& path);
  // Cancel, and unless read_only OK. Both ask first; `save` says whether the editor may end.
  void add_ways_out(bool read_only, std::function<bool()> save);

  Widget add_page();
  int pages() const { return static_cast<int>(pages_.size()); }
  int page() const { return page_; }
  void show_page(int page);
  void set_title(std::string_view text);

  // Serves the window until the editor ends. A warning is shown first.
  int run(const std::string& warning = {});
  int give_up(const std::string& reason);  // also on standard error

 private:
  std::string form_name_, window_title_;
  Widget form_, bar_, title_, toolbar_;
  int page_buttons_ = 0;
  std::vector<Widget> pages_;
  int page_ = -1;
};

// Writes what the editor has collected, after a question when the old file couldn't be read.
bool save_file(const std::string& path, bool was_unreadable, const std::function<bool()>& write);
void print_or_tell(const std::string& path, std::string_view text);

}  // namespace qt7::editor
