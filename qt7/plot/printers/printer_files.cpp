#include "qt7/plot/printers/printer_files.h"

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/printer_escapes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"

namespace qt7 {

std::vector<PrinterCode> PrCmds;

namespace {

constexpr std::size_t kLongestName = 9, kMostBytes = 59, kMostCodes = 200;

void complain(std::string_view caller, const char* about, std::string_view detail) {
  std::printf("%.*s: %s%.*s\n", static_cast<int>(caller.size()), caller.data(), about,
              static_cast<int>(detail.size()), detail.data());
}

// In character mode the bytes stand behind the blank after the count; else they are numbers. Files
// may have columns: blanks in front that the count leaves over are none of the bytes.
std::string code_bytes(std::string_view line, const std::vector<std::string_view>& words,
                       std::size_t count, bool characters) {
  std::string bytes;
  if (characters) {
    std::size_t first =
        static_cast<std::size_t>(words[1].data() - line.data()) + words[1].size() + 1;
    while (first + count < line.size() && (line[first] == ' ' || line[first] == '\t')) ++first;
    if (first < line.size()) bytes = line.substr(first);
  } else {
    for (std::size_t i = 2; i < words.size(); ++i) {
      const auto value = parse_integer(words[i]);
      if (!value) break;
      bytes += static_cast<char>(*value);
    }
  }
  return bytes;
}

// A name may lead into a folder of the printers' directory, but never out of it.
bool stays_inside(std::string_view name) {
  return !name.empty() && name[0] != '/' && !name.starts_with("../") &&
         name.find("/../") == name.npos;
}

void take_margins(std::string_view paper, PaperSize& size) {
  const std::string_view margins = named_code(std::string(paper) + "UN");
  if (margins.size() != 2) return;
  size.unprintable_width = static_cast<unsigned char>(margins[0]) / 100.0;
  size.unprintable_height = static_cast<unsigned char>(margins[1]) / 100.0;
}

}  // namespace

std::optional<std::vector<std::string>> OPENDATAFILE(std::string_view caller,
                                                     std::string_view name) {
  std::string bytes;
  if (!stays_inside(name) || (read_file("/u/qt7/usr_data/printers/" + std::string(name), bytes) &&
                              read_file("/u/qt7/def_data/printers/" + std::string(name), bytes))) {
    complain(caller, "Could not open file: ", name);
    return {};
  }
  std::vector<std::string> lines;
  for (const std::string_view line : split_lines(bytes))
    if (!line.empty() && line[0] != '!') lines.emplace_back(line);
  return lines;
}

bool ReadCodeFile(std::string_view caller, std::string_view name) {
  PrCmds.clear();
  const auto lines = OPENDATAFILE(caller, name);
  if (!lines) return false;
  bool characters = true;
  for (const std::string& line : *lines) {
    if (line.starts_with("?ASCII") || line.starts_with("?BINARY")) {
      characters = line[1] == 'A';
      continue;
    }
    const auto words = split_words(line);
    if (words.empty()) continue;
    const long long number = words.size() < 2 ? -1 : parse_integer(words[1]).value_or(-1);
    const std::size_t count = number < 0 ? 0 : static_cast<std::size_t>(number);
    const std::string bytes = number < 0 ? "" : code_bytes(line, words, count, characters);
    if (bytes.empty() || count > std::min(bytes.size(), kMostBytes)) {
      complain(caller, "Unknown String\n", line);
    } else if (words[0].size() > kLongestName) {
      complain(caller, "Cmd too long (9 characters max)\n", line);
    } else if (PrCmds.size() == kMostCodes) {
      complain(caller, "Too many cmds. This cmd to EOF will be ignored:\n", line);
      break;
    } else if (count > 0) {
      PrCmds.push_back({std::string(words[0]), bytes.substr(0, count)});
    }
  }
  return true;
}

std::optional<std::string_view> find_printer_code(std::string_view name) {
  const auto code = std::ranges::find(PrCmds, name, &PrinterCode::name);
  if (code == PrCmds.end()) return {};
  return code->bytes;
}

std::string_view named_code(std::string_view name) {
  return find_printer_code(std::to_string(name.size()).append(name)).value_or("");
}

std::string MapCodes(std::string_view text, std::string_view page_feed) {
  return replace_escapes(text, [&](std::string_view name) {
    return name == "2FF" || name == "5EJECT" ? page_feed : find_printer_code(name).value_or("");
  });
}

bool find_paper(std::string_view caller, std::string_view paper, PaperSize& size) {
  size = {};
  const auto lines = OPENDATAFILE(caller, "PAPER");
  if (!lines) return false;
  for (const std::string& line : *lines) {
    const auto words = split_words(line);
    if (words.size() < 4 || upper(words[0]) != paper) continue;
    const auto width = parse_number(words[2]), height = parse_number(words[3]);
    if (!width || !height) continue;
    const std::string unit = upper(words[1]);
    if (unit != "MM" && unit != "IN")
      complain(caller, "Unknown units for PAPER width & height: ", unit);
    const double scale = unit == "MM" ? kMmPerInch : 1;
    size.width = *width / scale;
    size.height = *height / scale;
    take_margins(paper, size);
    if (size.width > size.unprintable_width && size.height > size.unprintable_height) return true;
    complain(caller, "No room between the margins of paper size: ", paper);
    size = {};
    return false;
  }
  complain(caller, "Could not find paper size: ", paper);
  return false;
}

}  // namespace qt7
