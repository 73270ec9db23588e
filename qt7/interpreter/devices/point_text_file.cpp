#include "qt7/interpreter/devices/point_text_file.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

constexpr std::string_view kSeparators = " \t,;";

enum Column {
  kX,
  kY,
  kZ,
  kI,
  kJ,
  kK,
  kSize1,
  kSize2,
  kSize3,
  kMin,
  kMax,
  kMean,
  kDeviation,
  kType
};
using Columns = std::vector<Column>;
const Columns kDefaultColumns = {kX, kY, kZ, kI, kJ, kK};

// The operator's own names of the columns from kSize1 on are texts in this order.
constexpr std::string_view kNames[] = {"SC1", "SC2", "SC3", "MIN", "MAX", "MEA", "SDV", "TYP"};
constexpr int kFirstNameText = 114;

struct Letter {
  char letter;
  Column column;
};
constexpr Letter kLetters[] = {{'X', kX},     {'Y', kY},        {'Z', kZ},     {'I', kI},
                               {'J', kJ},     {'K', kK},        {'R', kSize1}, {'D', kSize2},
                               {'A', kSize3}, {'S', kDeviation}};

std::string_view without_separators(std::string_view text) {
  const std::size_t start = text.find_first_not_of(kSeparators);
  return start == std::string_view::npos ? std::string_view() : text.substr(start);
}

bool is_name(std::string_view code, int i) {
  if (code == kNames[i]) return true;
  const std::string own = GetTextPtr(kText20, kFirstNameText + i);
  return own.size() >= 3 && code == std::string_view(own).substr(0, 3);
}

int read_columns(std::string_view text, Columns& columns) {
  const std::string line = upper(text);
  columns.clear();
  std::string_view rest = line;
  while (!(rest = without_separators(rest)).empty()) {
    const std::string_view code = rest.substr(0, 3);
    const std::size_t known = columns.size();
    if (code == "XYZ") columns.insert(columns.end(), {kX, kY, kZ});
    if (code == "IJK") columns.insert(columns.end(), {kI, kJ, kK});
    for (int i = 0; i < static_cast<int>(std::size(kNames)) && columns.size() == known; ++i)
      if (is_name(code, i)) columns.push_back(static_cast<Column>(kSize1 + i));
    std::size_t used = code.size();
    if (columns.size() == known) {
      for (const Letter& row : kLetters)
        if (row.letter == code[0]) columns.push_back(row.column);
      if (columns.size() != known) used = 1;
    }
    rest.remove_prefix(used);
  }
  return columns.empty() ? kErrFileLine : kOk;
}

// False when something on the line is no number.
bool read_numbers(std::string_view line, std::vector<double>& numbers) {
  numbers.clear();
  while (!(line = without_separators(line)).empty()) {
    const std::size_t end = std::min(line.find_first_of(kSeparators), line.size());
    const auto number = parse_number(line.substr(0, end));
    if (!number) return false;
    numbers.push_back(*number);
    line.remove_prefix(end);
  }
  return true;
}

void set_column(FeatureRec& feature, Column column, double value, double unit) {
  switch (column) {
    case kX:
    case kY:
    case kZ:
      feature.xyz[column - kX] = value * unit;
      feature.id |= kHasPosition;
      break;
    case kI:
    case kJ:
    case kK:
      feature.ijk[column - kI] = value;
      feature.id |= kHasDirection;
      break;
    case kSize1:
    case kSize2:
      feature.scn[column - kSize1] = value * unit;
      feature.id |= kHasSize;
      break;
    case kSize3:
      feature.scn[2] = value * CCDEGTORAD;
      feature.id |= kHasAngle;
      break;
    case kMin:
      feature.dmin = value * unit;
      break;
    case kMax:
      feature.dmax = value * unit;
      break;
    case kMean:
      feature.dmean = value * unit;
      break;
    case kDeviation:
      feature.sdev = value * unit;
      break;
    case kType:
      feature.id = static_cast<int32_t>(std::clamp(value, 0.0, 2e9));
      break;
  }
}

int store(FeatureRec& feature, std::string_view base, int index) {
  const std::string name = std::string(base) + "[" + std::to_string(index) + "]";
  if (name.size() > feature.name.capacity()) return kErrTooLong;
  feature.name = name;
  return UpdateFeatureFile(feature);
}

FeatureRec make_feature(const Columns& columns, const std::vector<double>& numbers, double unit,
                        const AlignRec& part) {
  FeatureRec feature;
  BuildFeature(feature);
  feature.CommAddr = CurFeat.CommAddr;
  feature.comm_opt_num = CurFeat.comm_opt_num;
  for (std::size_t i = 0; i < columns.size(); ++i)
    set_column(feature, columns[i], numbers[i], unit);
  const auto has = [&](Column first, Column last) {
    return std::any_of(columns.begin(), columns.end(),
                       [&](Column column) { return column >= first && column <= last; });
  };
  if (has(kX, kZ)) a_part2mach(feature.xyz, true, part, feature.xyz);
  if (has(kI, kK)) a_part2mach(feature.ijk, false, part, feature.ijk);
  return feature;
}

}  // namespace

int f_ascii(std::string_view path, std::string_view base, bool inches, const AlignRec& part) {
  std::string text;
  if (read_file(path, text) != kOk) return kErrFileMissing;
  std::erase(text, '\r');
  const double unit = inches ? kMmPerInch : 1;
  Columns columns = kDefaultColumns;
  std::vector<double> numbers;
  int count = 0;
  std::string_view rest = text;
  while (!rest.empty()) {
    const std::size_t end = std::min(rest.find('\n'), rest.size());
    const std::string_view line = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (line.starts_with('#')) {
      if (const int bad = read_columns(line.substr(1), columns)) return error_about(bad, line);
    } else if (!line.starts_with('!') && !without_separators(line).empty()) {
      if (!read_numbers(line, numbers) || numbers.size() != columns.size()) {
        set_explanation(kErrTooManyArguments, GetError(kErrFileLine) + ": " + std::string(line));
        return kErrTooManyArguments;
      }
      FeatureRec feature = make_feature(columns, numbers, unit, part);
      if (const int bad = store(feature, base, ++count)) return bad;
    }
  }
  FeatureRec counted;
  BuildFeature(counted);
  counted.id = kDistance;
  counted.scn[0] = counted.scn[1] = count * unit;  // reads as the plain number in inches, too
  return store(counted, base, 0);
}

}  // namespace qt7
