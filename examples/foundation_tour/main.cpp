// Shows what the foundation does so far, in the tree that QT7_ROOT names: files that are replaced
// safely, a text split into words, the log with its categories, the settings, and records that are
// found by name.
#include <cstdio>
#include <string>

#include "qt7/foundation/command_db.h"
#include "qt7/foundation/config.h"
#include "qt7/foundation/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/record_file.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings_file.h"
#include "qt7/foundation/switch_db.h"
#include "qt7/foundation/text_db.h"
#include "qt7/foundation/words.h"

namespace {

using namespace qt7;

constexpr char kProgram[] = "/u/tmp/tour.txt";
constexpr char kText[] =
    "CIRC1 = CIRCLE/INNER 4, 25.0 ! the bore\n"
    "DISPLAY/TEXT \"Turn the part over\"\n";

int show_words() {
  if (const int result = replace_file(kProgram, kText)) return result;
  std::string text;
  if (const int result = read_file(kProgram, text)) return result;
  std::printf("\nThe words of %s\n", real_path(kProgram).c_str());
  for (std::size_t start = 0; start < text.size(); start = text.find('\n', start) + 1) {
    const std::string line = text.substr(start, text.find('\n', start) - start);
    for (const std::string& word : get_n_words(line, 20, " \t=/,", '!'))
      std::printf("  [%s]", word.c_str());
    std::puts("");
  }
  return 0;
}

int show_log() {
  debug_set("FILES TIP");
  lprintf(trace::kFiles, "written: category FILES is on\n");
  lprintf(trace::kMath, "not written: category MATH is off\n");
  debug_fin();
  std::string log;
  if (const int result = read_file("/u/qt7/xeq/XX", log)) return result;
  std::printf("\nThe log %s\n%s", real_path("/u/qt7/xeq/XX").c_str(), log.c_str());
  return 0;
}

std::string shown(const SysConfDef& definition, const SysConfEntry& entry) {
  if (definition.type == 's')
    return GetSwitchANY(value_at<int32_t>(definition.minimum) + entry.whole());
  if (definition.type == 'i') return std::to_string(entry.whole());
  if (definition.type == 'r') return std::to_string(entry.real());
  return std::string(entry.text());
}

int show_settings() {
  SettingsFile settings;
  std::string labels;
  if (const int result = InitConfigure()) return result;
  if (const int result = OpenDb()) return result;
  if (const int result = settings.InitSysconfed(1)) return result;
  if (const int result = read_file("/u/qt7/database/esysconfed.data", labels)) return result;
  const auto lines = split_lines(labels);
  std::puts("\nThe first page of settings");
  for (std::size_t i = 0; i < settings.sysconfed.size() && i < lines.size(); ++i) {
    const SysConfDef& definition = settings.sysconfed[i];
    if (definition.group == 1 && definition.page == 1)
      std::printf("  %-30s %s\n", std::string(lines[i]).c_str(),
                  shown(definition, settings.conf[definition.item]).c_str());
  }
  return 0;
}

int show_records() {
  struct Alignment {
    NamedRecord start;
    char rest[108];
  } record;
  FileHead head;
  for (const char* name : {"FIXTURE_A", "FIXTURE_B", "FIXTURE_A"}) {
    f_ReadRecName("tour", name, kAlignmentFile, head, &record);  // or prepares a new one
    if (const int result = f_WriteRec("tour", kAlignmentFile, head, &record)) return result;
  }
  if (const int result = f_ReadOpen("tour", kAlignmentFile, head)) return result;
  std::printf("\nRecords of a file of version %d\n", head.version);
  while (f_ReadNext(&record) == 0)
    std::printf("  %s at byte %d\n", record.start.name.str().c_str(), record.start.offset);
  f_ReadClose();
  return f_DeleteFile("tour", 0, kAlignmentFile);
}

}  // namespace

int main() {
  std::puts(
      "CMM workstation. What works already: the foundation that all programs stand on.\n"
      "There is no measuring yet.");
  for (const auto step : {show_words, show_log, show_settings, show_records}) {
    if (const int result = step()) {
      std::printf("Failed with code %d\n", result);
      return 1;
    }
  }
  return 0;
}
