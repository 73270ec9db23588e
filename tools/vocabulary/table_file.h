// Text tables: lines with their place in the file, and the list of what is wrong with them.
#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace qt7::vocabulary {

struct Place {
  std::string file;
  int line = 0;
};

// All faults are collected, so that one run of the tool names every row to mend.
class Problems {
 public:
  void add(const Place& place, const std::string& what);
  bool none() const { return lines_.empty(); }
  const std::vector<std::string>& lines() const { return lines_; }

 private:
  std::vector<std::string> lines_;
};

// Calls row for each line that is neither empty nor a comment (# in the first column).
void read_rows(const std::filesystem::path& file, Problems& problems,
               const std::function<void(const Place&, std::string_view line)>& row);

void write_bytes(const std::filesystem::path& file, const std::string& bytes, Problems& problems);

std::string_view trimmed(std::string_view text);
std::vector<std::string_view> words_of(std::string_view text);
std::vector<std::string_view> parts_of(std::string_view text, char separator);
bool to_number(std::string_view text, long& value);

}  // namespace qt7::vocabulary
