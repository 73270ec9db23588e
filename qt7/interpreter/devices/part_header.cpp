#include "qt7/interpreter/devices/part_header.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"

namespace qt7 {
namespace {

constexpr std::size_t kLargestTemplate = 40000, kLongestPrompt = 31, kLongestField = 25;
constexpr std::size_t kLinesOfPage = 8;

struct Run {
  std::size_t start, length;
};

// Lines behind the last field ask for nothing and aren't shown.
void parse_header_string(std::string_view text, std::vector<HeaderLine>& lines,
                         std::vector<Run>& runs) {
  const std::size_t fields_end = text.rfind('@') + 1;
  for (std::size_t at = 0; (at = text.find_first_not_of(" \t\r\n", at)) < fields_end;) {
    const std::size_t start = text.find_first_of("@\r\n", at);
    const std::size_t end = std::min(text.find_first_not_of('@', start), text.size());
    lines.push_back({std::string(text.substr(at, std::min(start - at, kLongestPrompt))),
                     std::min(end - start, kLongestField), ""});
    runs.push_back({start, end - start});
    at = end;
  }
}

}  // namespace

int fill_header(std::string_view path, const HeaderQuestion& ask, std::string& text) {
  if (const int error = read_file(path, text)) return error_about(error, path);
  if (text.size() > kLargestTemplate) return error_about(kErrTextTooLong, path);
  std::vector<HeaderLine> lines;
  std::vector<Run> runs;
  parse_header_string(text, lines, runs);
  for (std::size_t first = 0; first < lines.size(); first += kLinesOfPage) {
    const std::size_t count = std::min(kLinesOfPage, lines.size() - first);
    if (const int error = ask(std::span(lines).subspan(first, count))) return error;
  }
  for (std::size_t i = 0; i < lines.size(); ++i) {
    std::string value = lines[i].value;
    if (value.size() > lines[i].length) return error_about(kErrTooLong, value);
    value.resize(runs[i].length, ' ');
    text.replace(runs[i].start, runs[i].length, value);
  }
  return kOk;
}

int write_header(int device, std::string_view text) {
  constexpr int kOnlyText = -2;
  Device& statistics = files().FD[kStatisticsFile];
  const int32_t page = statistics.CurrentPage;
  const int result = CheckFormFeed(device, kOnlyText, text);
  if (device == kStatisticsFile) statistics.CurrentPage = page;
  return result;
}

}  // namespace qt7
