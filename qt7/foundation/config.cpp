// The numbered settings as every program reads them, with defaults for files of older editors.
#include "qt7/foundation/config.h"

#include <span>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings_file.h"
#include "qt7/foundation/text.h"

namespace qt7 {

int ConfErr = 0;

namespace {

constexpr const char* kPath = "/u/qt7/sys_data/files/sysconfed.bin";
constexpr int kNoSuchItem = 2;
constexpr int kJapanese = 6;
constexpr int kLastLanguage = 8;

struct Settings {
  std::vector<SysConfEntry> entries;
  int language = -1;  // the usable one, once it has been looked for
};
Settings settings;

struct IntDefault {
  int item, value;
};
constexpr IntDefault kIntDefaults[] = {
    {53, 4}, {54, 0}, {57, 0}, {58, 4}, {59, 1}, {60, 2}, {61, 0}, {62, 0}, {63, 0}, {64, 0},
    {65, 1}, {66, 0}, {67, 2}, {68, 2}, {70, 0}, {71, 0}, {72, 2}, {73, 2}, {75, 0}, {76, 0},
    {77, 2}, {78, 2}, {80, 0}, {81, 1}, {82, 1}, {83, 1}, {84, 2}, {85, 2}, {86, 0}, {95, 1}};

struct TextDefault {
  int item;
  const char* value;
};
constexpr TextDefault kTextDefaults[] = {
    {56, "14"},    {69, "A"},      {74, "A"},         {79, "A"},     {87, "BLACK"},
    {88, "WHITE"}, {89, "GREEN"},  {90, "RED"},       {91, "GREEN"}, {92, "WHITE"},
    {93, "RED"},   {94, "YELLOW"}, {96, "colors.QT7"}};

template <typename Row>
const Row* default_of(std::span<const Row> rows, int item) {
  for (const Row& row : rows)
    if (row.item == item) return &row;
  ConfErr = kNoSuchItem;
  return nullptr;
}

SysConfEntry* stored_entry(int item) {
  if (item < 0 || item >= static_cast<int>(settings.entries.size())) return nullptr;
  return &settings.entries[item];
}

// A language whose switch words are not installed can't be worked in: English instead.
int usable_language(int language) {
  if (language <= 0 || language > kLastLanguage) return 0;
  const std::string words =
      std::string("/u/qt7/database/") + static_cast<char>('e' + language) + "switch.data";
  return file_size(words) > 0 ? language : 0;
}

}  // namespace

int InitConfigure() {
  std::string bytes;
  if (read_file(kPath, bytes) != kOk || bytes.empty()) return kErrNoConfiguration;
  settings.entries = whole_records<SysConfEntry>(bytes);
  settings.language = -1;
  set_japanese_case(IntConf(setting::kLanguage) == kJapanese);
  return kOk;
}

void CloseSysconfed() {
  settings = {};
  set_japanese_case(false);
}

int IntConf(int item) {
  ConfErr = 0;
  if (const SysConfEntry* entry = stored_entry(item)) {
    const int32_t value = entry->whole();
    if (item != setting::kLanguage) return value;
    // Asked again and again, so the disk is looked at once.
    if (settings.language < 0) settings.language = usable_language(value);
    return settings.language;
  }
  const IntDefault* row = default_of<IntDefault>(kIntDefaults, item);
  return row ? row->value : 0;
}

double RealConf(int item) {
  ConfErr = 0;
  if (const SysConfEntry* entry = stored_entry(item)) return entry->real();
  ConfErr = kNoSuchItem;
  return 0.0;
}

const char* TextConf(int item) {
  ConfErr = 0;
  if (SysConfEntry* entry = stored_entry(item)) {
    std::string_view text = entry->text();
    while (text.size() > 1 && text.back() == ' ') text.remove_suffix(1);
    entry->set(std::string(text));
    return entry->bytes;
  }
  const TextDefault* row = default_of<TextDefault>(kTextDefaults, item);
  return row ? row->value : nullptr;
}

}  // namespace qt7
