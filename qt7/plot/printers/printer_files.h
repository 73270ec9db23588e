// The files that define printers, in "printers" of the user's or the shipped data: control codes by
// name, paper sizes, screens. The printer drivers read them too.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

// The lines of a file that count: comments and empty ones are left out. caller names the program in
// the message about a missing file.
std::optional<std::vector<std::string>> OPENDATAFILE(std::string_view caller,
                                                     std::string_view name);

// A name is the length of its rest as a digit, and the rest: "2FF".
struct PrinterCode {
  std::string name;
  std::string bytes;
};
extern std::vector<PrinterCode> PrCmds;  // of the code file read last

bool ReadCodeFile(std::string_view caller, std::string_view name);
// The bytes of a code named as in text; none when the printer doesn't have it.
std::optional<std::string_view> find_printer_code(std::string_view name);
// Replaces each escape "\!" with a code's name behind it, of at most `limit` characters of the
// text. Returns the length.
int MapCodes(std::string& text, std::size_t limit);

struct PaperSize {  // inches
  double width = 8.5, height = 11;
  double unprintable_width = 0.5, unprintable_height = 1;
};
// False: not found, and the usual size is given. The code table must be that of the printer.
bool find_paper(std::string_view caller, std::string_view paper, PaperSize& size);
void take_margins(std::string_view paper, PaperSize& size);  // from the code table

}  // namespace qt7
