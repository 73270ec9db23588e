#include "qt7/plot/report/tolerance_tables.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/store/records.h"

namespace qt7 {

ReportTable rtab;

namespace {

constexpr int kTolerances = 5;
constexpr std::size_t kNameSize = 8, kDeviationSize = 8;

// Deviations of one fit; the first pair is for diameters below the first limit.
struct Fit {
  std::string name;
  std::vector<std::pair<std::string, std::string>> deviations;
};

struct FitTable {
  bool inch = false;
  std::vector<double> limits;
  std::vector<Fit> fits;
} loaded;

// The next `count` numbers of a table: a line of them, comments apart.
bool take_numbers(std::vector<std::string_view>& lines, std::size_t count,
                  std::vector<double>& numbers) {
  while (!lines.empty() && lines.front().starts_with('!')) lines.erase(lines.begin());
  if (lines.empty()) return false;
  const auto words = split_words(lines.front());
  lines.erase(lines.begin());
  numbers.clear();
  for (std::size_t i = 0; i < count && i < words.size(); ++i)
    if (const auto number = parse_number(words[i])) numbers.push_back(*number);
  return numbers.size() == count;
}

int find_table(std::string_view name, std::string& path) {
  return f_FileExists(name, kToleranceFile, 0, path);
}

std::string text_at(std::string_view bytes, std::size_t at, std::size_t size) {
  const std::string_view field = bytes.substr(at, size);
  return std::string(field.substr(0, field.find('\0')));
}

bool read_fits(std::string_view bytes, FitTable& table) {
  constexpr std::size_t kHead = 8;
  int32_t unit = 0, count = 0;
  if (bytes.size() < kHead) return false;
  std::memcpy(&unit, bytes.data(), sizeof unit);
  std::memcpy(&count, bytes.data() + sizeof unit, sizeof count);
  bytes.remove_prefix(kHead);
  if ((unit != 0 && unit != 1) || count < 0 ||
      static_cast<std::size_t>(count) > bytes.size() / sizeof(double))
    return false;
  table.inch = unit == 1;
  table.limits.resize(static_cast<std::size_t>(count));
  if (count > 0)
    std::memcpy(table.limits.data(), bytes.data(), table.limits.size() * sizeof(double));
  bytes.remove_prefix(table.limits.size() * sizeof(double));

  constexpr std::size_t kPair = 2 * kDeviationSize;
  const std::size_t record = kNameSize + (table.limits.size() + 1) * kPair;
  for (; bytes.size() >= record; bytes.remove_prefix(record)) {
    Fit fit{text_at(bytes, 0, kNameSize), {}};
    for (std::size_t at = kNameSize; at < record; at += kPair)
      fit.deviations.emplace_back(text_at(bytes, at, kDeviationSize),
                                  text_at(bytes, at + kDeviationSize, kDeviationSize));
    table.fits.push_back(std::move(fit));
  }
  return true;
}

}  // namespace

int LoadReportTable(std::string_view name) {
  std::string path, text;
  if (const int error = find_table(name, path)) return error;
  if (read_file(path, text)) return kErrOpen;
  auto lines = split_lines(text);

  std::vector<double> numbers;
  if (!take_numbers(lines, 1, numbers) || (numbers[0] != 0 && numbers[0] != 1)) return kErrRead;
  const double scale = numbers[0] == 1 ? kMmPerInch : 1;
  ReportTable table;
  table.inch = numbers[0] == 1;
  for (const auto& [upper, lower] : {std::pair{table.code_upper, table.code_lower},
                                     std::pair{table.nominal_upper, table.nominal_lower}})
    for (int i = 1; i <= kTolerances; ++i) {
      if (!take_numbers(lines, 2, numbers)) return kErrRead;
      upper[i] = scale * numbers[0];
      lower[i] = scale * numbers[1];
    }
  rtab = table;
  return 0;
}

int LoadIsoTable(std::string_view name) {
  FreeIsoTable();
  std::string path, bytes;
  if (const int error = find_table(name, path)) return error;
  if (read_file(path, bytes)) return kErrOpen;
  FitTable table;
  if (!read_fits(bytes, table)) return kErrRead;
  loaded = std::move(table);
  return 0;
}

void FreeIsoTable() { loaded = {}; }

bool OkForIso(int32_t feature_id, int axis) {
  const int32_t kind = feature_id & kKindBits;
  return axis == axis::D && (kind == kSphere || kind == kCircle || kind == kCylinder);
}

bool FindIsoTolerance(int32_t feature_id, double diameter, std::string& fit, std::string& upper,
                      std::string& lower) {
  upper.clear();
  lower.clear();
  const bool inch = unit_modes().inch, shaft = feature_id & kOutside;
  std::ranges::transform(fit, fit.begin(), [&](unsigned char c) {
    return static_cast<char>(shaft ? std::tolower(c) : std::toupper(c));
  });
  if (loaded.inch != inch) diameter *= inch ? kMmPerInch : 1 / kMmPerInch;

  const auto found = std::ranges::find_if(loaded.fits, [&](const Fit& candidate) {
    const unsigned char first = candidate.name.empty() ? '\0' : candidate.name[0];
    return candidate.name == fit && (shaft ? std::islower(first) : std::isupper(first));
  });
  if (found == loaded.fits.end()) return false;
  const auto bin = std::ranges::find_if(loaded.limits, [&](double l) { return !(l <= diameter); });
  const auto& deviations = found->deviations[static_cast<std::size_t>(bin - loaded.limits.begin())];

  const auto in_user_units = [&](const std::string& text) {
    if (loaded.inch == inch || text.empty()) return text;
    const double factor = inch ? 1 / kMmPerInch : kMmPerInch;
    return format_text("%.6f", leading_number(text) * factor);
  };
  upper = in_user_units(deviations.first);
  lower = in_user_units(deviations.second);
  return !upper.empty() && !lower.empty();
}

void load_report_tables() {
  const int tolerances = LoadReportTable("SYS_TOL"), fits = LoadIsoTable("ISO.ISO");
  if (tolerances || fits) lprintf(trace::kFiles, "SYS_TOL: %d; ISO.ISO: %d\n", tolerances, fits);
}

}  // namespace qt7
