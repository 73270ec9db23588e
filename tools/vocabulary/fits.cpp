#include "tools/vocabulary/fits.h"

#include <charconv>
#include <cstdint>
#include <set>

namespace qt7::vocabulary {
namespace {

constexpr size_t kLongestText = 7;  // the file keeps 8 bytes for each name and deviation

bool to_real(std::string_view text, double& value) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return error == std::errc() && end == text.data() + text.size();
}

struct FitTable {
  int32_t units = -1;  // 0 millimetres, 1 inches
  std::vector<double> limits;
  std::string records;
  std::set<std::string, std::less<>> names;

  // What is wrong with the row, or nothing.
  std::string add(const std::vector<std::string_view>& words);

 private:
  std::string add_limits(const std::vector<std::string_view>& words);
  std::string add_fit(const std::vector<std::string_view>& words);
  void append(std::string_view text) {
    records += text;
    records.append(kLongestText + 1 - text.size(), '\0');
  }
};

std::string FitTable::add(const std::vector<std::string_view>& words) {
  if (words[0] == "limits") return add_limits(words);
  if (words[0] != "units") return add_fit(words);
  if (words.size() != 2 || (words[1] != "MM" && words[1] != "INCH")) return "expected: MM or INCH";
  units = words[1] == "INCH";
  return {};
}

std::string FitTable::add_limits(const std::vector<std::string_view>& words) {
  if (!limits.empty()) return "the limits stand above already";
  for (size_t n = 1; n < words.size(); ++n) {
    double limit;
    if (!to_real(words[n], limit) || (!limits.empty() && limit <= limits.back()))
      return "limits are numbers, each greater than the one before";
    limits.push_back(limit);
  }
  return {};
}

std::string FitTable::add_fit(const std::vector<std::string_view>& words) {
  if (units < 0 || limits.empty()) return "units and limits must stand above the first fit";
  if (words[0].size() > kLongestText || !names.emplace(words[0]).second)
    return "a fit's name has at most 7 letters and stands here once";
  if (words.size() > limits.size() + 2) return "there are more pairs than diameters";
  append(words[0]);
  for (size_t n = 1; n < limits.size() + 2; ++n) {
    const auto pair = n < words.size() ? parts_of(words[n], '/') : parts_of("/", '/');
    double upper, lower;
    if (n < words.size() &&
        (pair.size() != 2 || std::max(pair[0].size(), pair[1].size()) > kLongestText ||
         !to_real(pair[0], upper) || !to_real(pair[1], lower) || upper < lower))
      return "expected UPPER/LOWER with at most 7 letters each, not " + std::string(words[n]);
    append(pair[0]);
    append(pair[1]);
  }
  return {};
}

template <typename Number>
void append_number(std::string& bytes, Number value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

}  // namespace

std::string fit_table(const std::filesystem::path& file, Problems& problems) {
  FitTable table;
  read_rows(file, problems, [&](const Place& place, std::string_view line) {
    const std::string fault = table.add(words_of(line));
    if (!fault.empty()) problems.add(place, fault);
  });
  std::string bytes;
  append_number(bytes, table.units);
  append_number(bytes, int32_t(table.limits.size()));
  for (const double limit : table.limits) append_number(bytes, limit);
  return bytes + table.records;
}

}  // namespace qt7::vocabulary
