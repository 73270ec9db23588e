// Makes the settings files of a new installation from a readable table:
//   build_settings TABLE DIRECTORY
// writes below DIRECTORY the items' definitions and labels, the titles of their groups, and the
// settings file itself with every item at its default.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

constexpr int kGroups = 7;        // page buttons of the editor
constexpr int kLinesOfPage = 13;  // that fit its window
constexpr int kMostChoices = 10;
constexpr std::size_t kLongestLabel = 45;

struct Table {
  std::vector<SysConfDef> definitions;
  std::string labels, titles;
  int groups = 0, page = 0, lines = 0;
};

template <typename Value, std::size_t N>
void put(char (&field)[N], Value value) {
  static_assert(sizeof value <= N);
  std::memcpy(field, &value, sizeof value);
}

bool numbers(const std::vector<std::string_view>& words, double (&values)[3]) {
  if (words.size() != 5) return false;
  for (int i = 0; i < 3; ++i) {
    const auto value = parse_number(words[i + 2]);
    if (!value) return false;
    values[i] = *value;
  }
  return true;
}

// What the words behind the item number say. False when they are no definition.
bool read_definition(const std::vector<std::string_view>& words, SysConfDef& definition) {
  const std::string_view kind = words[1];
  if (kind == "text") {
    const std::string_view text = words.size() > 2 ? words[2] : "";
    definition.type = 't';
    std::copy(text.begin(), text.end(), definition.minimum);
    return words.size() <= 3 && text.size() <= kLongestTextSetting;
  }
  double values[3];
  if (!numbers(words, values)) return false;
  const auto [first, second, initial] = values;
  if (kind == "switch") {
    definition.type = 's';
    put(definition.minimum, static_cast<int32_t>(first));
    put(definition.maximum, static_cast<int32_t>(second));
    put(definition.initial, static_cast<int32_t>(initial));
    return first > 0 && second >= 2 && second <= kMostChoices;
  }
  if (kind == "whole") {
    definition.type = 'i';
    put(definition.minimum, static_cast<int32_t>(first));
    put(definition.maximum, static_cast<int32_t>(second));
    put(definition.initial, static_cast<int32_t>(initial));
    return true;
  }
  definition.type = 'r';
  definition.is_length = kind == "length";
  put(definition.minimum, first);
  put(definition.maximum, second);
  put(definition.initial, initial);
  return kind == "length" || kind == "real";
}

void begin_page(Table& table) {
  ++table.page;
  table.lines = 0;
}

bool read_row(std::string_view line, Table& table) {
  const std::size_t bar = line.find('|');
  const auto words = split_words(line.substr(0, bar));
  if (words.empty() || words[0].starts_with('#')) return true;
  if (words[0] == "group") {
    table.titles += std::string(line.substr(6)) + "\n";
    table.page = 0;
    begin_page(table);
    return ++table.groups <= kGroups;
  }
  if (words[0] == "page") return begin_page(table), table.groups > 0;
  const auto item = parse_integer(words[0]);
  if (!item || words.size() < 2 || bar == line.npos || table.groups == 0) return false;
  SysConfDef definition = {};
  definition.group = static_cast<int16_t>(table.groups);
  definition.page = static_cast<int16_t>(table.page);
  definition.item = static_cast<int16_t>(*item);
  if (!read_definition(words, definition)) return false;
  const std::size_t start = line.find_first_not_of(' ', bar + 1);
  const std::string_view label = start == line.npos ? "" : line.substr(start);
  const int choices = definition.type == 's' ? value_at<int32_t>(definition.maximum) : 0;
  table.lines += std::max(1, (choices + 1) / 2);
  table.definitions.push_back(definition);
  table.labels += std::string(label) + "\n";
  return !label.empty() && label.size() <= kLongestLabel && table.lines <= kLinesOfPage;
}

// The items must be numbered without gaps, language and units first, and their defaults be allowed.
std::string fault_of(const Table& table) {
  SettingsFile settings;
  settings.sysconfed = table.definitions;
  settings.FillConf();
  std::set<int> items;
  for (std::size_t i = 0; i < table.definitions.size(); ++i) {
    const int item = table.definitions[i].item;
    if (!items.insert(item).second) return "item " + std::to_string(item) + " stands twice";
    if (settings.check_value(static_cast<int>(i)) != 0)
      return "item " + std::to_string(item) + ": number too high or default out of range";
    if (i < 2 && item != static_cast<int>(i)) return "items 0 and 1 must stand first";
  }
  return items.empty() ? "no items" : "";
}

int write_files(const Table& table) {
  const std::string_view definitions(reinterpret_cast<const char*>(table.definitions.data()),
                                     table.definitions.size() * sizeof(SysConfDef));
  const std::string database = "/u/qt7/database/", files = "/u/qt7/sys_data/files/";
  if (make_directories(database) != 0 || make_directories(files) != 0 ||
      replace_file(database + "sysconfed.data", definitions) != 0 ||
      replace_file(database + "esysconfed.data", table.labels) != 0 ||
      replace_file(database + "ehead.data", table.titles) != 0 ||
      remove_file(files + "sysconfed.bin") != 0)
    return 1;
  SettingsFile settings;
  if (settings.InitSysconfed(1) != 0 || settings.WriteSysConfigFile(1) != 1) return 1;
  return copy_file(files + "Dsysconfed.bin", files + "sysconfed.bin") == 0 ? 0 : 1;
}

int build(const char* path) {
  std::ifstream file(path);
  Table table;
  std::string line;
  int number = 0;
  while (std::getline(file, line)) {
    ++number;
    if (read_row(line, table)) continue;
    std::fprintf(stderr, "%s:%d: not understood, or too much for its page\n", path, number);
    return 1;
  }
  const std::string fault = fault_of(table);
  if (!fault.empty()) {
    std::fprintf(stderr, "%s: %s\n", path, fault.c_str());
    return 1;
  }
  return write_files(table);
}

}  // namespace
}  // namespace qt7

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fprintf(stderr, "usage: build_settings TABLE DIRECTORY\n");
    return 2;
  }
  setenv("QT7_ROOT", argv[2], 1);
  return qt7::build(argv[1]);
}
