#include "qt7/geometry/alignment/nominal_points.h"

#include <sstream>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"

namespace qt7 {

std::unique_ptr<Nom321> NomFile321;

namespace {

constexpr std::size_t kLongestText = 24;
constexpr int kMetricWord = 21, kInchWord = 22, kGroupWords = 494;
constexpr int kItemNames = 260, kItemComments = 270, kColumnTitles = 280, kFeatureComment = 290,
              kLineWord = 291, kReversedAxis = 293;

constexpr struct {
  char letter;
  int least, most;
} kGroups[kNominalGroups] = {{'L', 3, 360}, {'A', 2, 360}, {'O', 1, 1}};

std::string text20(int number) { return GetTextPtr(kText20, number); }
std::string group_word(int group) { return GetSwitch(kGroupWords + group); }
std::string in_brackets(int number) { return format_text("(%d)", number); }
std::string written(const std::string& text) { return text.empty() ? "?" : upper(text); }

bool begins_word(const std::string& item, int word) {
  return !item.empty() &&
         (GetSwitch(word).starts_with(item) || GetSwitchENG(word).starts_with(item));
}

int put_text(std::string_view text, std::string& place) {
  text = StripLeading(text);
  text = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
  if (text.size() > kLongestText) return kErrTextTooLongForVariable;
  if (text.starts_with('!')) return kErrGeneral;
  place = text == "?" ? "" : text;
  return kOk;
}

struct Place {
  int group, field, index;
};

int LocDecode321Feat(int32_t address, Place& place) {
  place = {address & 0xff, address >> 8 & 0xff, address >> 16};
  if (place.group >= kNominalGroups)
    return nominal_fault(kErrNominalGroup, in_brackets(place.group));
  const std::string group = group_word(place.group) + ' ';
  if (place.index < 0 || place.index >= kGroups[place.group].most)
    return nominal_fault(kErrNominalFeature, group + in_brackets(place.index));
  if (place.field >= kNominalFields)
    return nominal_fault(kErrNominalField, group + in_brackets(place.field));
  return kOk;
}

int check_item_number(int item) {
  return item >= 0 && item < kNominalItems ? kOk
                                           : nominal_fault(kErrNominalItem, in_brackets(item));
}

bool item_is_sound(int item, std::string& text) {
  if (text.empty()) return false;
  if (item == kUnitItem) return begins_word(text, kMetricWord) || begins_word(text, kInchWord);
  if (item == kToleranceItem || item == kPassesItem) return parse_number(text).value_or(1) > 0;
  if (item < kAxisItem) return true;
  if (text == "X" || text == "Y" || text == "Z") text.insert(0, 1, '+');
  return text.size() == 2 && (text[0] == '+' || text[0] == '-') && text[1] >= 'X' && text[1] <= 'Z';
}

std::string feature_words(int group, int index) {
  return group_word(group) + (group == kOriginGroup ? " " : format_text(" %d ", index + 1));
}

int check_feature(const Nom321Feat& feature, int group, int index) {
  for (const int field : {kNameField, kPositionField})
    if (feature.fields[field].empty() || feature.fields[field] == "~")
      return missing_column(group, index, field);
  // In the file blanks part the columns.
  for (int field = 0; field < kNominalFields; ++field)
    if (const std::string& text = feature.fields[field]; text.find_first_of(" \t\r\n") != text.npos)
      return nominal_fault(kErrNominalValue, feature_words(group, index) +
                                                 text20(kColumnTitles + field) + " (" + text + ")");
  return kOk;
}

class FileReader {
 public:
  int take(const std::string& line) {
    if (line.starts_with('!')) return kOk;
    if (items_ == kNominalItems) return take_feature(upper(line));
    const int item = items_++;
    const int result = LocSPut321Data(data, item, item == kVersionItem ? "1" : upper(line));
    return result == kErrGeneral ? kOk : result;
  }

  int check_end() const {
    if (items_ < kNominalItems)
      return nominal_fault(kErrNominalHeader, text20(kItemNames + items_));
    for (int group = 0; group < kNominalGroups; ++group)
      if (const int missing = kGroups[group].least - lines_[group]; missing > 0)
        return nominal_fault(kErrNominalTooFew, group_word(group) + ' ' + in_brackets(missing));
    return kOk;
  }

  Nom321 data;

 private:
  int take_feature(const std::string& line) {
    std::istringstream words(line);
    std::string word;
    if (!(words >> word)) return kErrNominalEmptyLine;
    int group = 0;
    while (group < kNominalGroups && kGroups[group].letter != word[0]) ++group;
    if (group == kNominalGroups) return nominal_fault(kErrNominalLetter, "(" + word + ")");
    const int index = lines_[group]++;
    for (int field = 0; field < kNominalFields; ++field) {
      if (!(words >> word)) return missing_column(group, index, field);
      if (const int error = LocSPut321Feat(data, nominal_address(group, field, index), word))
        return error;
    }
    return kOk;
  }

  int items_ = 0;
  int lines_[kNominalGroups] = {};
};

int name_the_line(int code, std::string_view path, int line) {
  const std::string message = std::string(path.substr(path.rfind('/') + 1)) + ", " +
                              text20(kLineWord) + format_text(" %d: ", line) + GetError(code);
  if (code == kErrWithOwnText) error_details().error_text = message;
  set_explanation(code, message);
  return code;
}

}  // namespace

Nom321::Nom321() {
  items[kVersionItem] = "1";
  for (int group = 0; group < kNominalGroups; ++group) groups[group].resize(kGroups[group].least);
}

bool Nom321::inch() const { return !begins_word(items[kUnitItem], kMetricWord); }
int Nom321::axis(int group) const { return items[kAxisItem + group].back() - 'X'; }

int nominal_fault(int code, std::string_view about) {
  forget_explanation();
  error_details().error_text = GetError(code) + ' ' + std::string(about);
  return kErrWithOwnText;
}

int missing_column(int group, int index, int field) {
  return nominal_fault(kErrNominalColumn,
                       feature_words(group, index) + text20(kColumnTitles + field));
}

int reversed_axis(const Nom321& data, int group) {
  forget_explanation();
  const int item = kAxisItem + group;
  error_details().error_text =
      text20(kReversedAxis) + ' ' + text20(kItemNames + item) + " (" + data.items[item] + ")";
  return kErrWithOwnText;
}

int LocSPut321Data(Nom321& data, int item, std::string_view text) {
  if (const int error = check_item_number(item)) return error;
  return put_text(text, data.items[item]);
}

int LocSGet321Data(const Nom321& data, int item, std::string& text) {
  if (const int error = check_item_number(item)) return error;
  text = data.items[item];
  return kOk;
}

int LocSPut321Feat(Nom321& data, int32_t address, std::string_view text) {
  Place place;
  if (const int error = LocDecode321Feat(address, place)) return error;
  auto& group = data.groups[place.group];
  if (place.index >= std::ssize(group)) group.resize(place.index + 1);
  return put_text(text, group[place.index].fields[place.field]);
}

int LocSGet321Feat(const Nom321& data, int32_t address, std::string& text) {
  Place place;
  if (const int error = LocDecode321Feat(address, place)) return error;
  const auto& group = data.groups[place.group];
  if (place.index >= std::ssize(group)) return kErrNoFeature;
  text = group[place.index].fields[place.field];
  return kOk;
}

int LocCheckNom321(Nom321& data) {
  for (int item = 0; item < kNominalItems; ++item) {
    std::string& text = data.items[item];
    StrUpper(text);
    if (!item_is_sound(item, text))
      return nominal_fault(kErrNominalValue,
                           text20(kItemNames + item) + " (" + written(text) + ")");
  }
  for (int first = 0; first < kNominalGroups; ++first)
    for (int second = first + 1; second < kNominalGroups; ++second)
      if (data.axis(first) == data.axis(second))
        return nominal_fault(kErrNominalSameAxis, text20(kItemNames + kAxisItem + first) + " & " +
                                                      text20(kItemNames + kAxisItem + second) +
                                                      format_text(" (%c)", 'X' + data.axis(first)));
  for (int group = 0; group < kNominalGroups; ++group)
    for (int index = 0; const Nom321Feat& feature : data.groups[group])
      if (const int error = check_feature(feature, group, index++)) return error;
  return kOk;
}

int LocReadNom321(std::string_view path, Nom321& data) {
  std::string bytes;
  if (read_file(path, bytes)) return error_about(kErrOpen, path);
  std::istringstream lines(bytes);
  FileReader reader;
  int result = kOk, number = 0;
  for (std::string line; result == kOk && std::getline(lines, line); ++number)
    result = reader.take(line);
  if (result == kOk) result = reader.check_end();
  lprintf(trace::k321, "%s: RetVal = %d\n", "ReadNom321", result);
  if (result) return name_the_line(result, path, number);
  data = std::move(reader.data);
  return kOk;
}

int LocWriteNom321(std::string_view path, Nom321& data) {
  if (const int error = LocCheckNom321(data)) return error;
  std::string text;
  for (int item = 0; item < kNominalItems; ++item)
    text += "!\n! " + text20(kItemComments + item) + '\n' + written(data.items[item]) + '\n';
  text += "!\n! " + text20(kFeatureComment) + "\n! LAO: ";
  for (int field = 0; field < kNominalFields; ++field) text += '\t' + text20(kColumnTitles + field);
  text += "\n!\n";
  for (int group = 0; group < kNominalGroups; ++group) {
    for (const Nom321Feat& feature : data.groups[group]) {
      text += kGroups[group].letter;
      for (const std::string& field : feature.fields) text += '\t' + written(field);
      text += '\n';
    }
  }
  const int result = replace_file(path, text);
  return result == kErrCreate ? kErrOpen : result;
}

}  // namespace qt7
