// Shows what the foundation does, in the tree that QT7_ROOT names: settings of the installation,
// records in a named file, a program line taken apart, and the log with its categories.
#include <cstdio>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/foundation/text/words.h"
#include "qt7/ipc/segments/machine_records.h"

namespace {

using namespace qt7;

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

int save_tip(const char* name, double diameter_mm) {
  FileHead head;
  f_SetFileHead(kTipFile, head);
  TipRecord tip = {};
  const int found = f_ReadRecName("tour", name, kTipFile, head, &tip);  // or prepares a new one
  f_ReadClose();
  if (found < 0 && found != kErrNoRecord && found != kErrFileMissing) return found;
  tip.prbdia = diameter_mm;
  return f_WriteRec("tour", kTipFile, head, &tip);
}

int show_tips() {
  for (const auto& [name, diameter_mm] : {std::pair{"SHORT", 2.0}, {"LONG", 4.0}})
    if (const int result = save_tip(name, diameter_mm)) return result;
  std::string path;
  if (const int result = f_MakeName("tour", kTipFile, path)) return result;
  std::printf("\nProbe tips in %s\n", real_path(path).c_str());
  FileHead head;
  if (const int result = f_ReadOpen("tour", kTipFile, head)) return result;
  for (TipRecord tip; f_ReadNext(&tip) == 0;)
    std::printf("  %-32s %.1f mm\n", tip.rname.c_str(), tip.prbdia);
  f_ReadClose();
  return 0;
}

int show_words() {
  constexpr char line[] = "CIR1 = GEOM/CIRCLE; , INNER, 4";
  std::printf("\nThe words of  %s\n ", line);
  for (const std::string& word : get_n_words(line, 20, "=/;,", '!'))
    std::printf(" [%s]", word.c_str());
  std::puts("");
  return 0;
}

int show_log() {
  debug_set("FILES TIP");
  lprintf(trace::kTip, "written: category TIP is on\n");
  lprintf(trace::kMath, "not written: category MATH is off\n");
  debug_fin();
  std::string log;
  if (const int result = read_file("/u/qt7/xeq/XX", log)) return result;
  std::printf("\nThe log %s\n%s", real_path("/u/qt7/xeq/XX").c_str(), log.c_str());
  return 0;
}

}  // namespace

int main() {
  std::puts(
      "CMM workstation. Part programs run without a machine:  ./run PROGRAM\n"
      "This is what they stand on.");
  for (const auto step : {show_settings, show_tips, show_words, show_log}) {
    if (const int result = step()) {
      std::printf("Failed: %s (%d)\n", GetError(result).c_str(), result);
      return 1;
    }
  }
  return 0;
}
