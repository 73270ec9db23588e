// The editors' text files and command line. Nothing here needs a display.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qt7::editor {

class Lines {
 public:
  std::string operator[](std::size_t n) const { return n < lines.size() ? lines[n] : ""; }
  std::vector<std::string> lines;
};

// A file of the database folder, without its line ends. None when it can't be read.
std::optional<Lines> read_lines(const std::string& name);
char letter_of(int language);
bool has_language_file(int language, std::string_view name);
// The file of that language, else the English one.
std::optional<Lines> read_language_file(int language, std::string_view name);

// Lines of "misc.txt".
enum Message {
  kSaveAndLeave = 1,
  kLeaveUnsaved,
  kNotAllowed,
  kCannotWrite,
  kUnreadable,
  kSaveOverUnreadable,
  kNotPrinted,
  kFaultyDefinition,
  kConstantsDontFit,
  kOnlyLettersAndDigits,
  kNoSuchLogo,
  kCancelTip,
  kHelpTip,
  kFirstPageTip,
  kPageUpTip,
  kPageDownTip,
  kLastPageTip,
  kPrintTip,
  kSaveTip,
  kOkTip,
  kNewUnit,
  kNoSuchColours,
  kNotListed
};
bool load_messages(int language);
std::string message(Message);                          // what the language lacks is English
std::string message(Message, std::string_view about);  // on a line of its own

struct Options {
  int CONTROL = 1;  // 1 own controller, 2 counter board, 3 brand controller
  bool read_only = false;
};
Options read_options(int argc, char** argv);

// The text of a field, which counts only when the operator has changed it.
struct FieldText {
  std::string shown, typed;

  void show(const std::string& text) { shown = typed = text; }
  bool edited() const { return typed != shown; }
};
std::optional<int32_t> whole_value(std::string_view text);
std::optional<double> real_value(std::string_view text);

}  // namespace qt7::editor
