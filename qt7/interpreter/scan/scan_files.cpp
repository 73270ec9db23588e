#include "qt7/interpreter/scan/scan_files.h"

#include <cstdio>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {

ScanInfoRecord ScanInfo;
ScanProfile ScanFile;

namespace {

constexpr int kNominalWord = 449, kFirstProfileWord = 109;
constexpr int kNumbers = 1000;  // extensions 000 to 999

struct Backup {
  FixedText<25> name;  // empty: there was no file to save
  FixedText<80> path, backup;
};

struct ScanFiles {
  bool AllowAllCommandsDuringScanFlag = false;
  Backup BackupInfo[2];
} state;

std::string backup_list() { return QT7MakeTempName("ScanList"); }

int full_name_of(std::string_view element, std::string_view extension, std::string& full_name,
                 std::string& path) {
  if (element.size() + extension.size() > kLongestScanName) return kErrScanNameTooLong;
  full_name = std::string(element) + '.' + std::string(extension);
  return f_MakeName(full_name, kScanFile, path);
}

std::string numbered(int number) { return format_text("%03d", number); }

int next_free_name(std::string_view element, std::string& full_name, std::string& path) {
  for (int number = 1; number <= kNumbers; ++number) {
    if (const int error = full_name_of(element, numbered(number % kNumbers), full_name, path))
      return error;
    if (!file_exists(path)) return 0;
  }
  return 1;  // all are taken: the file 000 is next
}

// Scratch files are made for their owner only.
int write_copy(std::string_view to, std::string_view bytes) {
  if (!normalised_path(to).starts_with("/u/tmp/")) {
    const int error = replace_file(to, bytes);
    return error == kErrCreate ? kErrFileMissing : error;
  }
  FILE* file = open_scratch(to, "w");
  if (!file) return kErrFileMissing;
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  return TKfclose("DoCopy", file) == 0 && written ? 0 : kErrWrite;
}

int note_backup(const FixedText<80>& backup) {
  FILE* list = open_scratch(backup_list(), "a");
  if (!list) return kErrOpen;
  const bool written = std::fwrite(&backup, sizeof backup, 1, list) == 1;
  return TKfclose("BackupScan", list) == 0 && written ? 0 : kErrWrite;
}

// The list lies where anybody can write: only what this system calls a backup is removed.
void remove_backups() {
  std::string list;
  if (read_file(backup_list(), list)) return;
  for (std::size_t at = 0; at + 80 <= list.size(); at += 80) {
    const std::string path = normalised_path(FixedText<80>(list.substr(at, 80).c_str()).view());
    if (path.starts_with(QT7MakeTempName("", "SC")))
      remove_file(path);
    else
      lprintf(0, "No scan backup, left alone: %s\n", path.c_str());
  }
  remove_file(backup_list());
}

}  // namespace

bool IsSCANNominalActive() {
  return !state.AllowAllCommandsDuringScanFlag &&
         program_kind(current_program().head.type) == kScanProgram;
}

bool IsSCANActualActive() {
  return !state.AllowAllCommandsDuringScanFlag && ScanInfo.actual_level != 0;
}

int CheckScanNomLogic() {
  return !state.AllowAllCommandsDuringScanFlag && ScanInfo.nominal_level != SubLevel
             ? kErrNoScanOpen
             : 0;
}

void AllowCommandsDuringScan(std::string_view caller, bool allow) {
  lprintf(trace::kLearn, "%s: all commands during a scan: %d\n", std::string(caller).c_str(),
          allow);
  state.AllowAllCommandsDuringScanFlag = allow;
}

void scan_actual_opened(int level) {
  ScanInfo.actual_level = level;
  ScanInfo.actual_action = kNothingDone;
  ScanInfo.actual_position = -1;
  ScanInfo.copied.clear();
  ScanInfo.must_synchronise = false;
}

std::string GetProfType() { return GetSwitch(kFirstProfileWord + ScanFile.type); }

void SaveScanPROF(const Co& co, int type, int value1, int value2, int kind,
                  const FeatureRec* plane) {
  ScanFile = {type, value1, value2, co.comm_opt_num, kind, {}};
  if (plane && value2 != -1) ScanFile.feature = *plane;
}

int ExpandScanName(int rule, std::string_view name, std::string& full_name, std::string& path) {
  const std::string element = GetElementName(name);
  std::string extension = GetExtension(name);
  if (extension.empty()) {
    if (rule == kNewestActual) return LastScanActual(element, full_name, path);
    if (rule > 0) return next_free_name(element, full_name, path);
    extension = GetSwitch(rule == kNominalName ? kNominalWord : -rule);
  }
  if (const int error = full_name_of(element, extension, full_name, path)) return error;
  path = path_in_any_case(path);
  full_name = path.substr(path.rfind('/') + 1);
  return f_FileExists(full_name, kScanFile, 0, path) == 0;
}

int find_scan(std::string_view name, std::string& full_name) {
  std::string path;
  int found = ExpandScanName(kNewestActual, name, full_name, path);
  if (found <= 0 && found != kErrNotMeasured)
    found = ExpandScanName(kNominalName, name, full_name, path);
  if (found == 0) return kErrFileMissing;
  return found < 0 ? found : kOk;
}

int LastScanActual(std::string_view name, std::string& full_name, std::string& path) {
  const std::string element = GetElementName(name);
  if (const int error = refuse_unmeasured(Measurement::kScan, element)) return error;
  int newest = 0;
  int64_t newest_time = -1;
  for (int number = 0; number < kNumbers; ++number) {
    if (const int error = full_name_of(element, numbered(number), full_name, path)) return error;
    const int64_t time = file_time_ns(path);
    if (time < 0 || time < newest_time) continue;
    newest = number;
    newest_time = time;
  }
  const int error = full_name_of(element, numbered(newest), full_name, path);
  return error ? error : newest_time >= 0;
}

int CreateDummyActual(std::string_view name, std::string_view default_extension) {
  if (ScanInfo.actual_name.empty()) return 0;
  std::string actual, full_name, path;
  if (const int error = f_MakeName(ScanInfo.actual_name, kScanFile, actual)) return error;
  if (!file_exists(actual)) return 0;
  if (file_size(actual) == 0) return remove_file(actual);

  std::string extension = GetExtension(name);
  if (extension.empty()) extension = default_extension.empty() ? "000" : default_extension;
  if (const int error = full_name_of(GetElementName(name), extension, full_name, path))
    return error;
  if (path != actual)
    if (const int error = DoCopy("CreateDummyActual", actual, path)) return error;
  ScanInfo.last_output = full_name;
  return 0;
}

int DoCopy(std::string_view caller, std::string_view from, std::string_view to) {
  std::string bytes;
  int error = kErrFileMissing;
  if (file_exists(from)) {
    error = read_file(from, bytes);
    if (error == kErrFileMissing) error = kErrOpen;
    if (!error) error = write_copy(to, bytes);
  }
  lprintf(trace::kFiles, "%s: %s copied to %s: %d\n", std::string(caller).c_str(),
          std::string(from).c_str(), std::string(to).c_str(), error);
  return error;
}

int BackupScan(int entry, std::string_view name) {
  Backup& saved = state.BackupInfo[entry];
  saved = {};
  std::string path;
  if (const int error = f_MakeName(name, kScanFile, path)) return error;
  saved.path = path;
  if (!file_exists(path)) return 0;
  const std::string backup = QT7MakeTempName(entry == kNominalBackup ? "SNOM" : "SACT", "SC");
  if (const int error = DoCopy("BackupScan", path, backup)) return error;
  saved.name = name;
  saved.backup = backup;
  return note_backup(saved.backup);
}

int RestoreScan(int entry) {
  const Backup& saved = state.BackupInfo[entry];
  if (saved.backup.empty() || !file_exists(saved.backup)) return 0;
  return DoCopy("RestoreScan", saved.backup, saved.path);
}

void forget_scan_backups() {
  remove_backups();
  for (Backup& saved : state.BackupInfo) saved = {};
}

int DeleteActual() { return delete_scan_program(ScanInfo.actual_name); }

int delete_scan_program(std::string_view name) {
  if (name.empty()) return 0;
  std::string path;
  if (const int error = f_MakeName(name, kScanFile, path)) return error;
  int result = remove_file(path);
  for (const char letter : {'R', 'T', 'L', 'E'})
    if (const int error = remove_file(path + '.' + letter); result == 0) result = error;
  return result;
}

int CloseScanFile() {
  int result = 0;
  if (ScanInfo.actual_level != 0) {
    const int level = SubLevel;
    SubLevel = ScanInfo.actual_level;
    result = CloseAllRTL();
    SubLevel = level;
  }
  const bool unfinished = ScanInfo.nominal_level != 0 &&
                          state.BackupInfo[kNominalBackup].name == ScanInfo.nominal_name.view();
  const int restored = unfinished ? RestoreScan(kNominalBackup) : 0;
  if (result == 0) result = restored;
  ScanInfo = {};
  EndScanCommand();
  if (restored == 0) forget_scan_backups();
  state.AllowAllCommandsDuringScanFlag = false;
  return result;
}

}  // namespace qt7
