#include "qt7/foundation/settings/settings_file.h"

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {
namespace {

constexpr const char* kDefinitions = "/u/qt7/database/sysconfed.data";
constexpr const char* kValues = "/u/qt7/sys_data/files/sysconfed.bin";

bool has_stored_values(int controller) { return controller >= 1 && controller <= 3; }

}  // namespace

void SysConfEntry::set(int32_t value) {
  *this = {};
  std::memcpy(bytes, &value, sizeof value);
}

void SysConfEntry::set(double value) {
  *this = {};
  std::memcpy(bytes, &value, sizeof value);
}

void SysConfEntry::set(std::string_view text) {
  *this = {};
  std::memcpy(bytes, text.data(), std::min(text.size(), sizeof bytes - 1));
}

int SettingsFile::InitSysconfed(int controller) {
  *this = {};
  std::string bytes;
  if (file_size(kDefinitions) < 0) {
    std::fprintf(stderr, "unable to stat %s\n", kDefinitions);
    return -1;
  }
  if (read_file(kDefinitions, bytes) != kOk) {
    std::fprintf(stderr, "unable to read %s\n", kDefinitions);
    return -1;
  }
  sysconfed = whole_records<SysConfDef>(bytes);
  FillConf();
  ReadSysConfigFile(controller);
  return 0;
}

bool SettingsFile::has_entry(const SysConfDef& definition) const {
  return definition.item >= 0 && definition.item < static_cast<int>(conf.size());
}

void SettingsFile::FillConf() {
  conf.assign(sysconfed.size(), {});
  for (const SysConfDef& definition : sysconfed) {
    if (!has_entry(definition)) continue;
    SysConfEntry& entry = conf[definition.item];
    if (definition.type == 'i' || definition.type == 's')
      entry.set(value_at<int32_t>(definition.initial));
    if (definition.type == 'r') entry.set(value_at<double>(definition.initial));
    if (definition.type == 't')
      entry.set(std::string_view(definition.minimum,
                                 strnlen(definition.minimum, sizeof definition.minimum)));
  }
}

int SettingsFile::ReadSysConfigFile(int controller) {
  if (!has_stored_values(controller)) return 1;
  std::string bytes;
  if (read_file(kValues, bytes) != kOk) return 0;
  const auto stored = whole_records<SysConfEntry>(bytes);
  std::copy_n(stored.begin(), std::min(stored.size(), conf.size()), conf.begin());
  return 1;
}

int SettingsFile::WriteSysConfigFile(int controller) const {
  if (!has_stored_values(controller)) return 1;
  const std::string_view bytes(reinterpret_cast<const char*>(conf.data()),
                               conf.size() * sizeof(SysConfEntry));
  if (replace_file(kValues, bytes) == kOk) return 1;
  std::fprintf(stderr, "unable to write %s\n", kValues);
  return 0;
}

int SettingsFile::CheckIntRange(int definition) const {
  const SysConfDef& d = sysconfed[definition];
  if (!has_entry(d)) return 1;
  const int32_t value = conf[d.item].whole();
  return value >= value_at<int32_t>(d.minimum) && value <= value_at<int32_t>(d.maximum) ? 0 : 1;
}

int SettingsFile::CheckDoubleRange(int definition) const {
  const SysConfDef& d = sysconfed[definition];
  if (!has_entry(d)) return 1;
  const double value = conf[d.item].real();
  return value + TOLER >= value_at<double>(d.minimum) &&
                 value - TOLER <= value_at<double>(d.maximum)
             ? 0
             : 1;
}

int SettingsFile::check_value(int definition) const {
  const SysConfDef& d = sysconfed[definition];
  if (!has_entry(d)) return 1;
  const SysConfEntry& entry = conf[d.item];
  switch (d.type) {
    case 'i':
      return CheckIntRange(definition);
    case 'r':
      return CheckDoubleRange(definition);
    case 's':
      return entry.whole() >= 0 && entry.whole() < value_at<int32_t>(d.maximum) ? 0 : 1;
    case 't':
      return entry.text().size() <= kLongestTextSetting ? 0 : 1;
    default:
      return 0;
  }
}

}  // namespace qt7
