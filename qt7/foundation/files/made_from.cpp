#include "qt7/foundation/files/made_from.h"

#include <array>
#include <ctime>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

constexpr std::string_view kMark = "Made from ";
constexpr std::size_t kLongestHead = 2000;

std::string name_of(const std::string& path) { return path.substr(path.rfind('/') + 1); }

std::string checksum(std::string_view bytes) {  // FNV-1a
  uint64_t sum = 0xcbf29ce484222325;
  for (const char c : bytes) sum = (sum ^ static_cast<unsigned char>(c)) * 0x100000001b3;
  return format_text("%016llx", static_cast<unsigned long long>(sum));
}

// Lines without a checksum have the source's date, which a FAT stick or a ZIP moves by a second.
std::array<std::string, 3> older_lines(const std::string& source) {
  std::array<std::string, 3> lines;
  std::time_t changed = file_time_ns(source) / 1'000'000'000 - 1;
  for (std::string& line : lines) {
    std::tm utc = {};  // local time would change with the season
    char date[32] = "";
    if (gmtime_r(&changed, &utc)) std::strftime(date, sizeof date, "%Y-%m-%d %H:%M:%S", &utc);
    line = std::string(kMark) + name_of(source) + " of " + date + ", " +
           std::to_string(file_size(source)) + " bytes";
    ++changed;
  }
  return lines;
}

}  // namespace

std::string made_from(const std::string& source) {
  std::string bytes;
  if (read_file(source, bytes) != 0) bytes.clear();  // whoever converts it says so
  return std::string(kMark) + name_of(source) + ", " + std::to_string(bytes.size()) +
         " bytes, checksum " + checksum(bytes);
}

std::string made_from(const std::string& source, std::string_view settings) {
  return made_from(source) + ", settings " + checksum(settings);
}

bool is_up_to_date(const std::string& converted, const std::string& source) {
  std::string text;
  if (read_file(converted, text) != 0) return false;
  // The oldest models name the drawing alone, and only if it was a DXF drawing.
  bool names_another = false;
  for (std::string_view line : split_lines(std::string_view(text).substr(0, kLongestHead))) {
    if (line.starts_with("! File /"))
      names_another = line.find("/" + name_of(source) + " converted ") == line.npos;
    if (line.starts_with("! ")) line.remove_prefix(2);
    if (!line.starts_with(kMark)) continue;
    if (line.starts_with(made_from(source))) return true;
    for (const std::string& older : older_lines(source))
      if (line.starts_with(older)) return true;
    return false;
  }
  return !names_another && file_time_ns(source) < file_time_ns(converted);
}

}  // namespace qt7
