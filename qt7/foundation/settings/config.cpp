// The numbered settings as every program reads them, with defaults for files of older editors.
#include "qt7/foundation/settings/config.h"

#include <span>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/foundation/text/text.h"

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
constexpr IntDefault kIntDefaults[] = {{setting::kProgramDecimals, 4},
                                       {setting::kStripZeros, 0},
                                       {setting::kEditor, 0},
                                       {setting::kCounterDecimals, 4},
                                       {setting::kWristDecimals, 1},
                                       {setting::kTableDecimals, 2},
                                       {setting::kReportColour, 0},
                                       {setting::kHeadlineColour, 0},
                                       {setting::kInToleranceColour, 0},
                                       {setting::kOutOfToleranceColour, 0},
                                       {setting::kFeedAtStart, 1},
                                       {setting::kFeedAtEnd, 0},
                                       {setting::kFeedBeforePlot, 2},
                                       {setting::kFeedAfterPlot, 2},
                                       {setting::of_printer(setting::kFeedAtStart, 1), 0},
                                       {setting::of_printer(setting::kFeedAtEnd, 1), 0},
                                       {setting::of_printer(setting::kFeedBeforePlot, 1), 2},
                                       {setting::of_printer(setting::kFeedAfterPlot, 1), 2},
                                       {setting::of_printer(setting::kFeedAtStart, 2), 0},
                                       {setting::of_printer(setting::kFeedAtEnd, 2), 0},
                                       {setting::of_printer(setting::kFeedBeforePlot, 2), 2},
                                       {setting::of_printer(setting::kFeedAfterPlot, 2), 2},
                                       {setting::kSeveralStations, 0},
                                       {setting::kPrintProgramLines, 1},
                                       {setting::kAngleFormat, 1},
                                       {setting::kTableAngleFormat, 1},
                                       {setting::kReportDevice, 2},
                                       {setting::kTextDevice, 2},
                                       {setting::kRememberHitCounts, 0},
                                       {setting::kWriteMacros, 1}};

struct TextDefault {
  int item;
  const char* value;
};
constexpr TextDefault kTextDefaults[] = {{setting::kScreenType, "14"},
                                         {setting::kPaper, "A"},
                                         {setting::of_printer(setting::kPaper, 1), "A"},
                                         {setting::of_printer(setting::kPaper, 2), "A"},
                                         {setting::kContourBackground, "BLACK"},
                                         {setting::kContourFrame, "WHITE"},
                                         {setting::kContourNominal, "GREEN"},
                                         {setting::kContourOutOfTolerance, "RED"},
                                         {setting::kContourInTolerance, "GREEN"},
                                         {setting::kContourText, "WHITE"},
                                         {setting::kContourToleranceLines, "RED"},
                                         {setting::kContourMarks, "YELLOW"},
                                         {setting::kColourFile, "colors.QT7"}};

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
