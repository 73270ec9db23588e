// Brings chosen entries of a backup back: first its table of contents is shown, then the files that
// would be overwritten.
#include <algorithm>
#include <set>

#include "qt7/foundation/paths.h"
#include "qyd/files/archive.h"
#include "qyd/files/file_utility.h"
#include "qyd/files/media_actions.h"
#include "qyd/files/part_files.h"
#include "qyd/station/labels.h"
#include "qyd/station/server_link.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kTitle = 185,
  kNotPrinted = 186,
  kTakeOff = 244,
  kPrintList = 246,
  kOnTheMedium = 266,
  kOverwritten = 267,
  kEverything = 270,
  kChoose = 278,
  kCheckOverwritten = 279,
  kBack = 419,
  kReading = 420,
  kNotRead = 421,
  kSkipped = 422,
  kRestoring = 423,
  kNotRestored = 424,
  kRestored = 425,
  kNoneOverwritten = 426,
};

// Whether the path, or a folder above it, is among them.
bool is_within(std::string path, const std::set<std::string>& places) {
  for (; !path.empty(); path.resize(path.rfind('/')))
    if (places.contains(path)) return true;
  return places.contains("/");
}

class Restore : public FileUtility {
 public:
  Restore() : FileUtility(kTitle) {}

  void begin() override {
    choose_medium(Direction::kRestore, [this](const std::string& device) {
      device_ = device;
      members_.clear();
      if (!device.empty()) MakeFileRestoreList();
      is_over = members_.empty();
    });
  }

  View view() override {
    View view = {.status = kChoose, .several = true, .has_field = false};
    if (!overwritten_) {
      view.header = GetLabText(kOnTheMedium) + " " + device_;
      for (const Member& member : members_) view.rows.push_back(name_shown(member));
      view.buttons = {{"QydUpOne", kBack, [this] { begin(); }},
                      {"QydPrint", kPrintList, [this] { PrintCallback(); }},
                      {"QydDoRestore", kEverything, [this] { MakeOverwriteList({"/"}); }}};
      return view;
    }
    view.status = overwritten_->empty() ? kNoneOverwritten : kCheckOverwritten;
    view.header = GetLabText(kOverwritten);
    view.rows = shown(*overwritten_);
    view.buttons = {{"QydUpOne", kBack, [this] { overwritten_.reset(); }}};
    if (!overwritten_->empty())
      view.buttons.push_back({"QydFileDelete", kTakeOff, [this] { MinusCallback(); }});
    return view;
  }

  void OkCallback() override {
    if (overwritten_) return MultiCallback();
    std::set<std::string> marked;
    for (const int row : input.marked) marked.insert(members_.at(row).path);
    if (!marked.empty()) MakeOverwriteList(marked);
  }

 private:
  static std::string name_shown(const Member& member) {
    return member.name.starts_with('/') ? "/" + shown(member.name.substr(1)) : shown(member.name);
  }

  void MakeFileRestoreList() {
    Job job(kReading, kNotRead);
    members_ = list_archive(device_, job);
    job.finish();
  }

  void MakeOverwriteList(const std::set<std::string>& marked) {
    Paths skipped;
    std::set<std::string> existing;
    for (Member& member : members_) {
      member.chosen = is_within(member.path, marked);
      if (member.chosen && !member.is_safe) skipped.push_back(name_shown(member));
      member.chosen &= member.is_safe;
      if (member.chosen && !member.is_folder && file_exists(member.path))
        existing.insert(member.path);
    }
    if (!skipped.empty() && !the_files_window().ask_about(
                                GetLabText(kSkipped) + "\n" + GetLabText(kAreYouSure), skipped))
      return;
    if (std::ranges::any_of(members_, &Member::chosen))
      overwritten_.emplace(existing.begin(), existing.end());
  }

  void MinusCallback() {
    std::set<std::string> dropped;
    for (const int row : input.marked) dropped.insert(overwritten_->at(row));
    for (Member& member : members_) member.chosen &= !dropped.contains(member.path);
    std::erase_if(*overwritten_, [&](const std::string& path) { return dropped.contains(path); });
  }

  void MultiCallback() {
    Paths files;
    for (const Member& member : members_)
      if (member.chosen && !member.is_folder) files.push_back(member.path);
    if (refuse_part_in_use(files)) return;
    Job job(kRestoring, kNotRestored);
    extract(device_, members_, job);
    if ((is_over = job.finish())) tell(GetLabText(kRestored) + " " + std::to_string(files.size()));
  }

  void PrintCallback() {
    std::string text;
    for (const Member& member : members_) text += name_shown(member) + "\n";
    const ScratchFile list;
    if (!list.write(text) || !print_file(list.path())) tell(GetLabText(kNotPrinted) + " ");
  }

  std::string device_;
  Members members_;
  std::optional<Paths> overwritten_;  // none while the entries are being chosen
};

}  // namespace

std::unique_ptr<FileUtility> FileRest() { return std::make_unique<Restore>(); }

}  // namespace qt7::qyd
