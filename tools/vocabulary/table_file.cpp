#include "tools/vocabulary/table_file.h"

#include <charconv>
#include <fstream>

namespace qt7::vocabulary {

void Problems::add(const Place& place, const std::string& what) {
  lines_.push_back(place.file + ":" + std::to_string(place.line) + ": " + what);
}

void read_rows(const std::filesystem::path& file, Problems& problems,
               const std::function<void(const Place&, std::string_view line)>& row) {
  Place place{file.string(), 0};
  std::ifstream in(file);
  if (!in) problems.add(place, "can't be read");
  for (std::string line; std::getline(in, line);) {
    ++place.line;
    if (!line.empty() && line.back() == '\r') line.pop_back();
    if (!trimmed(line).empty() && line[0] != '#') row(place, line);
  }
}

void write_bytes(const std::filesystem::path& file, const std::string& bytes, Problems& problems) {
  std::error_code error;
  std::filesystem::create_directories(file.parent_path(), error);
  std::ofstream out(file, std::ios::binary);
  out << bytes;
  out.close();
  if (!out) problems.add({file.string(), 0}, "can't be written");
}

std::string_view trimmed(std::string_view text) {
  const auto first = text.find_first_not_of(" \t");
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(" \t") - first + 1);
}

std::vector<std::string_view> words_of(std::string_view text) {
  std::vector<std::string_view> words;
  while (!(text = trimmed(text)).empty()) {
    const auto end = std::min(text.find_first_of(" \t"), text.size());
    words.push_back(text.substr(0, end));
    text.remove_prefix(end);
  }
  return words;
}

std::vector<std::string_view> parts_of(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  for (;;) {
    const auto end = text.find(separator);
    parts.push_back(trimmed(text.substr(0, end)));
    if (end == text.npos) return parts;
    text.remove_prefix(end + 1);
  }
}

bool to_number(std::string_view text, long& value) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return error == std::errc() && end == text.data() + text.size() && !text.empty();
}

}  // namespace qt7::vocabulary
