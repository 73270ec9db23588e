#include "qyd/station/parts.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <optional>

#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/text/text.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

using Lines = std::vector<std::string>;

enum Text {
  kCannotMakeFolder = 69,
  kSlashInName = 70,
  kPartExists = 71,
  kCannotList = 126,
  kNoFolderList = 130,
  kBadName = 200,
  kEmptyFolder = 201,
  kNameTooLong = 204,
  kPartNotAllowed = 306,
  kOldPartStays = 351,
};

const std::string kParts = "/u/qt7/part/";
constexpr const char* kPartName = "/u/qt7/sys_data/files/partname";
constexpr const char* kFolderList = "/u/qt7/database/dirfile";
constexpr const char* kStandardFolders[] = {"buffer", "cad",  "contour", "feature", "formraw",
                                            "info",   "plot", "program", "stat"};
constexpr int kJapanese = 6;

// Those that aren't blank.
std::optional<Lines> lines_of(std::string_view path) {
  std::string text;
  if (read_file(path, text)) return {};
  Lines lines;
  for (const std::string_view line : split_lines(text))
    if (!split_words(line).empty()) lines.emplace_back(line.substr(0, line.find('\r')));
  return lines;
}

bool is_of_kind(const std::string& path, mode_t kind) {
  struct stat file;
  return stat(real_path(path).c_str(), &file) == 0 && (file.st_mode & S_IFMT) == kind;
}

bool is_part(const std::string& name) { return is_of_kind(kParts + name, S_IFDIR); }

// 0, or the system's error number.
int make_folder(const std::string& path) {
  return mkdir(real_path(path).c_str(), 0777) ? errno : 0;
}

// The text that says why it can't be a part's name; 0 when it can.
int fault_of_name(std::string_view name) {
  return name.find('/') != name.npos      ? kSlashInName
         : name.size() > kLongestPartName ? kNameTooLong
         : !CheckString(name)             ? kBadName
                                          : 0;
}

std::string valid_characters() {
  std::string text;
  if (read_file("/u/qt7/database/evalidchars", text)) return "ABCXYZabcxyz";
  for (const std::string_view line : split_lines(text))
    if (const auto words = split_words(line); !words.empty()) return std::string(words[0]);
  return {};
}

// Empty: every part may be loaded.
std::string restricted_list() {
  const char* name = InitConfigure() == 0 ? TextConf(setting::kAllowedParts) : nullptr;
  const std::string path = "/u/qt7/usr_data/misc/" + std::string(name ? name : "");
  return is_of_kind(path, S_IFREG) ? path : "";
}

bool make_current(const std::string& name) {
  const bool written = replace_file(kPartName, name) == 0;
  ValidPart();
  if (!written)
    tell(about(kPartName, kCannotWrite) + "\n" + GetLabText(kOldPartStays) + " \"" +
         state().Selection + '"');
  return written;
}

bool refuse(const std::string& message) {
  ShowError(message);
  return false;
}

}  // namespace

bool CheckFile(const std::string& path) {
  if (file_exists(path)) return true;
  std::printf("CheckFile error: %s\n", path.c_str());
  return false;
}

bool CheckString(std::string_view name) {
  if (name.empty() || name[0] == '-' || name[0] == '.') return false;
  const std::string valid = valid_characters();
  for (std::size_t i = 0; i < name.size(); ++i)
    if (state().mode.SysLang == kJapanese && (name[i] & 0x80))
      ++i;
    else if (valid.find(name[i]) == valid.npos)
      return false;
  return true;
}

bool CheckInput(const std::string& name) {
  const int fault = fault_of_name(name);
  return !fault || refuse(about(name, fault));
}

bool ValidPart() {
  const Lines lines = lines_of(kPartName).value_or(Lines());
  const bool valid = !lines.empty() && !fault_of_name(lines[0]) && is_part(lines[0]);
  state().Selection = valid ? lines[0] : "";
  return valid;
}

bool load_part(const std::string& name) {
  if (!CheckInput(name)) return false;
  if (!is_part(name)) return refuse('"' + name + "\" " + GetLabText(kDoesNotExist));
  if (!make_current(name)) return false;
  for (const char* folder : kStandardFolders) make_folder(kParts + name + "/" + folder);
  return true;
}

bool make_part(const std::string& name) {
  if (!CheckInput(name)) return false;
  const std::optional<Lines> folders = lines_of(kFolderList);
  if (!folders) return refuse(GetLabText(kNoFolderList));
  if (const int error = make_folder(kParts + name))
    return refuse(about(name, error == EEXIST ? kPartExists : kCannotMakeFolder));
  for (const std::string& folder : *folders) {
    const std::string path = kParts + name + "/" + folder;
    if (const int error = make_folder(path); error && error != EEXIST)
      return refuse(about(path, kCannotMakeFolder));
  }
  return make_current(name);
}

void unselect_missing_part() {
  if (state().Selection.empty() || is_part(state().Selection)) return;
  remove_file(kPartName);  // or a restored part of that name would be current unasked
  ValidPart();
  state().panel.usable[kExecuteButton] = state().panel.lamp[kLoadButton] = false;
}

bool CheckDirs() {
  const std::optional<Lines> folders = lines_of(kFolderList);
  for (const std::string& folder : folders.value_or(Lines()))
    make_folder(kParts + state().Selection + "/" + folder);
  return folders.has_value();
}

int64_t program_size() {
  constexpr int64_t kStoredHead = 68;
  const std::string text = kParts + state().Selection + "/program/llf";
  const int64_t size = file_size(text), stored = file_size(text + ".R");
  if (size >= 0) return size;
  return stored > kStoredHead ? stored : file_size(sitting_note(text));
}

Lines GetDirList(const std::string& directory) {
  constexpr const char* kListing = "/u/tmp/lst.out";
  remove_file(kListing);
  const int status =
      run_and_wait("/u/qt7/shell/dols", {"dols", real_path(directory), real_path(kListing)});
  const std::optional<Lines> names = status == 0 ? lines_of(kListing) : std::nullopt;
  remove_file(kListing);
  if (!names || names->empty()) tell(GetLabText(names ? kEmptyFolder : kCannotList));
  return names.value_or(Lines());
}

Lines GetPartList(const std::string& file) {
  const std::optional<Lines> lines = lines_of(file);
  Lines names = lines.value_or(Lines());
  std::erase_if(names, [](const std::string& name) { return !is_part(name); });
  if (names.empty()) tell(GetLabText(lines ? kEmptyFolder : kCannotList));
  return names;
}

Lines loadable_parts() {
  const std::string list = restricted_list();
  Lines names = list.empty() ? GetDirList(kParts) : GetPartList(list);
  std::ranges::stable_sort(
      names, [](const std::string& a, const std::string& b) { return upper(a) < upper(b); });
  return names;
}

bool CheckPart(const std::string& name) {
  if (!is_part(name)) return refuse('"' + name + "\" " + GetLabText(kDoesNotExist));
  const std::string list = restricted_list();
  return list.empty() || std::ranges::count(lines_of(list).value_or(Lines()), name) ||
         refuse('"' + name + "\" " + GetLabText(kPartNotAllowed));
}

void ListPages::turn(int pages) {
  const int all = (count - 1) / kItems + 1;
  if (all > 1) selected = (selected / kItems + pages + all) % all * kItems;
}

}  // namespace qt7::qyd
