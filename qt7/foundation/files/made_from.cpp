#include "qt7/foundation/files/made_from.h"

#include <ctime>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {
namespace {

constexpr std::string_view kMark = "Made from ";
constexpr std::size_t kLongestHead = 2000;

std::string name_of(const std::string& path) { return path.substr(path.rfind('/') + 1); }

}  // namespace

std::string made_from(const std::string& source) {
  const std::time_t changed = file_time_ns(source) / 1'000'000'000;
  std::tm utc = {};  // local time would change with the season
  char date[32] = "";
  if (gmtime_r(&changed, &utc)) std::strftime(date, sizeof date, "%Y-%m-%d %H:%M:%S", &utc);
  return std::string(kMark) + name_of(source) + " of " + date + ", " +
         std::to_string(file_size(source)) + " bytes";
}

bool is_from_another(const std::string& converted, const std::string& source) {
  std::string text;
  if (read_file(converted, text) != 0) return false;
  // Older models name the drawing alone, and only if it was a DXF drawing.
  bool older_names_another = false;
  for (std::string_view line : split_lines(std::string_view(text).substr(0, kLongestHead))) {
    if (line.starts_with("! File /"))
      older_names_another = line.find("/" + name_of(source) + " converted ") == line.npos;
    if (line.starts_with("! ")) line.remove_prefix(2);
    if (line.starts_with(kMark)) return !line.starts_with(made_from(source));
  }
  return older_names_another;
}

}  // namespace qt7
