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
std::string_view named_code(std::string_view name);  // "FF" for "2FF"; empty when there is none

// Printer text names a code by the escape "\!" and its name. Here each one becomes the code's
// bytes, and "2FF" and "5EJECT" both become page_feed.
std::string MapCodes(std::string_view text, std::string_view page_feed);

struct PaperSize {  // inches
  double width = 8.5, height = 11;
  double unprintable_width = 0.5, unprintable_height = 1;
};
// The margins come from the code table, which must be that of the printer. False: the paper is
// unknown or has no room between its margins, and the usual size is given.
bool find_paper(std::string_view caller, std::string_view paper, PaperSize& size);

}  // namespace qt7
