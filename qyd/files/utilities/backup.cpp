// Collects files and folders in a list, and writes them to a medium.
#include <algorithm>
#include <cerrno>
#include <ranges>
#include <unordered_set>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qyd/files/archive.h"
#include "qyd/files/media_actions.h"
#include "qyd/files/navigator.h"
#include "qyd/files/part_files.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kWrite = 43,
  kIsNotThere = 123,
  kTitle = 148,
  kSmallDiskettes = 157,
  kLargeDiskettes = 158,
  kTakeOff = 244,
  kWholeFolder = 245,
  kAllParts = 265,
  kStatus = 277,
  kWithDependents = 305,
  kMediumIsOverwritten = 414,
  kLeftOut = 415,
  kWriting = 416,
  kNotWritten = 417,
  kWritten = 418,
};

constexpr long long DiskSize3 = 1440000, DiskSize5 = 1200000;

struct Content {
  Paths paths;  // folders and files, each once
  Paths left_out;
  long long TotalSize = 0;
};

Content content_of(const Paths& list) {
  Content content;
  std::unordered_set<std::string> seen;
  for (const std::string& start : list) {
    if (!file_exists(start)) content.left_out.push_back(start);
    for (const auto& [path, kind] : walk(start)) {
      const bool is_kept = kind == Kind::kFile || kind == Kind::kFolder;
      if (!is_kept) content.left_out.push_back(path);
      if (!is_kept || !seen.insert(path).second) continue;
      content.paths.push_back(path);
      if (kind == Kind::kFile) content.TotalSize += file_size(path);
    }
  }
  std::erase_if(content.left_out, [&seen](const std::string& path) { return seen.contains(path); });
  return content;
}

bool SizeOK(const Content& content) {
  if (content.paths.empty())
    return tell(shown(content.left_out.at(0)) + " " + GetLabText(kIsNotThere)), false;
  if (!content.left_out.empty() &&
      !the_files_window().ask_about(GetLabText(kLeftOut) + "\n" + GetLabText(kAreYouSure),
                                    shown(content.left_out)))
    return false;
  const std::string question = GetLabText(kMediumIsOverwritten) + "\n" + GetLabText(kOkOrCancel);
  return ask_first(format_text("%lld %s or\n%lld %s   \n\n%s", content.TotalSize / DiskSize3 + 1,
                               GetLabText(kSmallDiskettes).c_str(),
                               content.TotalSize / DiskSize5 + 1,
                               GetLabText(kLargeDiskettes).c_str(), question.c_str()));
}

class Backup : public Navigator {
 public:
  Backup() : Navigator({kTitle, kStatus, "fu.bu"}) {}

 private:
  void add_controls(View& view) override {
    if (has_folders())
      view.buttons.push_back({"QydBackupEntire", kWholeFolder, [this] {
                                if (const auto folder = marked_folder()) AddToList({*folder});
                              }});
    if (in_parts_list())
      view.buttons.push_back({"QydBackupPlus", kWithDependents, [this] { add_with_dependents(); }});
    if (at_top())
      view.hot_keys.push_back({"AllParts", kAllParts, [this] {
                                 AddToList({kTree + "part", kTree + "usr_data/sub"});
                               }});
    view.collected = shown(list_);
    if (!list_.empty())
      view.collected_buttons = {{"Minus", kTakeOff, [this] { take_off_marked(); }},
                                {"BuOK", kWrite, [this] { write(); }}};
  }

  bool searches_for_bare_names() const override { return false; }
  void take_files(const Paths& marked) override { AddToList(marked); }

  void take_typed(const Wanted& wanted) override {
    if (refuse_outside(wanted.path)) return;
    Paths found;
    if (StatFile(wanted.path) == Kind::kFolder)
      found = {wanted.path};
    else if (!wanted.is_one_file || file_exists(wanted.path))
      found = matching_files(wanted.path);
    if (found.empty()) found = wanted.files();  // a link to a file
    if (found.empty()) return tell(wanted.path + " " + GetLabText(kIsNotThere));
    AddToList(found);
    input = {};
  }

  void add_with_dependents() {
    const auto folder = marked_folder();
    if (!folder) return;
    Dependents needed = dependents_of(name_of(*folder));
    for (std::string& path : needed.paths) path = normalised_path(path);
    AddToList(needed.paths);
    DisplayErrorFile(needed.problems);
  }

  void AddToList(const Paths& paths) {
    std::unordered_set<std::string> listed(list_.begin(), list_.end());
    for (const std::string& path : paths)
      if (!refuse_outside(path) && listed.insert(path).second) list_.push_back(path);
  }

  void take_off_marked() {
    for (const int row : input.marked_collected | std::views::reverse)
      list_.erase(list_.begin() + row);
  }

  void write() {
    if (!SizeOK(content_of(list_))) return;
    choose_medium(Direction::kBackup, [this](auto& device) {
      if (device.empty()) return;
      Job job(kWriting, kNotWritten);
      // Listed anew: a run may have removed files while the operator was choosing.
      const Paths paths = content_of(list_).paths;
      paths.empty() ? job.fail(list_[0], ENOENT) : write_archive(device, paths, job);
      if (!job.finish()) return;
      list_.clear();
      go_to_top();
      tell(GetLabText(kWritten) + " " + device);
    });
  }

  Paths list_;
};

}  // namespace

std::unique_ptr<FileUtility> FileBack() { return std::make_unique<Backup>(); }

}  // namespace qt7::qyd
