#include "qyd/files/part_files.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <set>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/access_table.h"
#include "qyd/files/file_lists.h"
#include "qyd/files/job.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/server_link.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text {
  kBadPath = 70,
  kReadingProgram = 402,
  kNeedsUnknown = 403,
  kPartInUse = 404,
  kHoldsPasswords = 439
};

constexpr const char* kLister = "/u/qt7/xeq/partfilelist.exe";

// One spelling for all that lead there.
std::filesystem::path true_path(const std::string& path) {
  std::error_code ignored;
  return std::filesystem::weakly_canonical(real_path(path), ignored);
}

std::string true_folder(const std::string& folder) { return (true_path(folder) / "").string(); }

}  // namespace

std::string program_of(const std::string& part) { return kPartsFolder + part + "/program/llf"; }

Dependents dependents_of(const std::string& part) {
  if (!file_exists(kLister))
    return {{}, {'"' + std::string(kLister) + "\" " + GetLabText(kDoesNotExist)}};
  const ScratchFile output;
  const int status =
      Job(kReadingProgram, kNeedsUnknown)
          .run(literal(real_path(kLister)) + " " + literal(part) + " >" + output.word());
  Dependents found;
  for (const std::string& line : output.lines())
    if (!line.starts_with('/') || !file_exists(line))  // the compiler's messages begin with a path
      found.problems.push_back(line);
    else if (found.problems.empty())
      found.paths.push_back(line);
  if (found.problems.empty() && (status != 0 || !std::ranges::count(found.paths, program_of(part))))
    found.problems.push_back(GetLabText(kNeedsUnknown));
  return found;
}

bool is_part_in_use(const Paths& paths) {
  const std::string& part = state().Selection;
  if (part.empty() || !(measuring().AnyBodyRunning() || measuring().LoadingQT7())) return false;
  std::set<std::string> folders;
  for (const std::string& path : paths)
    folders.insert(StatFile(path) == Kind::kFolder ? path + "/" : folder_of(path));
  const std::string spelt = kPartsFolder + part + "/", in_use = true_folder(spelt);
  return std::ranges::any_of(folders, [&](const std::string& folder) {
    return folder.starts_with(spelt) || true_folder(folder).starts_with(in_use);
  });
}

bool refuse_part_in_use(const Paths& paths) {
  if (!is_part_in_use(paths)) return false;
  tell(about(state().Selection, kPartInUse));
  return true;
}

bool refuse_outside(const std::string& whole) {
  if (is_in_tree(whole)) return false;
  tell(shown(whole) + "\n" + GetLabText(kBadPath));
  return true;
}

bool holds_passwords(const std::string& path) {
  const std::filesystem::path spelt = true_path(path);
  return spelt == true_path(kPasswordTable) || spelt == true_path(kInstalledPasswords);
}

bool spare_passwords(Paths& files) {
  const auto spared = std::ranges::stable_partition(files, std::not_fn(holds_passwords));
  if (spared.empty()) return true;
  tell(about(shown(spared.front()), kHoldsPasswords));
  files.erase(spared.begin(), spared.end());
  return !files.empty();
}

void DisplayErrorFile(const Paths& lines) {
  constexpr std::size_t kMostShown = 3;
  std::string text;
  for (std::size_t i = 0; i < std::min(lines.size(), kMostShown); ++i)
    text += (i ? "\n" : "") + lines[i];
  if (!text.empty()) tell(text);
}

}  // namespace qt7::qyd
