// Deletes files and folders. Every question lists its files, and exactly those go.
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <ranges>
#include <set>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/text.h"
#include "qyd/files/files_window.h"
#include "qyd/files/job.h"
#include "qyd/files/navigator.h"
#include "qyd/files/part_files.h"
#include "qyd/station/labels.h"
#include "qyd/station/parts.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text {
  kTitle = 147,
  kNoFile = 181,
  kDelete = 205,
  kForGood = 206,
  kCurrentPart = 237,
  kAllFilesKey = 258,
  kButNominalsKey = 259,
  kButDependentsHint = 260,
  kButProgramKey = 261,
  kWholeFolder = 269,
  kStatus = 273,
  kButNominals = 281,
  kButDependents = 282,
  kButProgram = 283,
  kMarkedFiles = 284,
  kFileCount = 409,
  kNothingToDelete = 410,
  kDeleting = 411,
  kNotDeleted = 412,
  kVariablesUnknown = 413,
};

struct Doomed {
  std::string what;  // the question's first lines
  Paths files;
  Paths folders = {};  // each before those in it
};

std::string headed(int text, const std::string& path) {
  return GetLabText(text) + "\n" + shown(path);
}

// A subroutine's compiled files go with its text.
void DeleteELRT(Paths& files) {
  std::set<std::string> all(files.begin(), files.end());
  for (const std::string& file : files) {
    if (!contains(file, "usr_data/sub/") && !contains(file, "def_data/sub/")) continue;
    for (const char letter : kFourFiles)
      if (StatFile(file + '.' + letter) == Kind::kFile) all.insert(file + '.' + letter);
  }
  files.assign(all.begin(), all.end());
}

void remove_all(const Doomed& doomed) {
  Job job(kDeleting, kNotDeleted);
  const Paths& files = doomed.files;
  for (std::size_t n = 0; n < files.size() && job.goes_on(n, files.size()); ++n)
    if (unlink(real_path(files[n]).c_str()) && errno != ENOENT) job.fail(files[n], errno);
  for (const std::string& folder : doomed.folders | std::views::reverse)
    if (job.goes_on() && rmdir(real_path(folder).c_str())) job.fail(folder, errno);
  unselect_missing_part();
  job.finish();
}

// Whether the operator agreed.
bool ask_and_remove(Doomed doomed) {
  if (!spare_passwords(doomed.files)) return false;
  DeleteELRT(doomed.files);
  if (doomed.files.empty() && doomed.folders.empty())
    return tell(doomed.what + "\n" + GetLabText(kNothingToDelete)), false;
  for (const Paths* paths : {&doomed.files, &doomed.folders})
    if (std::ranges::any_of(*paths, refuse_outside) || refuse_part_in_use(*paths)) return false;
  if (!the_files_window().ask_about(doomed.what + "\n" + GetLabText(kFileCount) + " " +
                                        std::to_string(doomed.files.size()) + "\n" +
                                        GetLabText(kForGood),
                                    shown(doomed.files)))
    return false;
  remove_all(doomed);
  return true;
}

void DeleteAllFiles(const Wanted& wanted) {
  if (refuse_outside(wanted.path)) return;
  const Paths files = wanted.files();
  if (files.empty() && wanted.is_one_file)
    return tell(shown(wanted.path) + " " +
                GetLabText(file_exists(wanted.path) ? int{kNoFile} : kDoesNotExist));
  ask_and_remove({headed(kDelete, wanted.path), files});
}

// Of a link only the link: what it leads to may belong to other parts too.
void DeleteAll(const std::string& folder) {
  if (behind_links(folder) != folder)
    return (void)ask_and_remove({headed(kDelete, folder), {folder}});
  Doomed doomed = {headed(kDelete, folder + "/*"), {}};
  for (const auto& [path, kind] : walk(folder))
    (kind == Kind::kFolder ? doomed.folders : doomed.files).push_back(path);
  ask_and_remove(std::move(doomed));
}

Doomed all_but(int text, const std::string& folder, std::function<bool(const std::string&)> stays) {
  Doomed doomed = {headed(text, folder + "*"), files_below(folder)};
  std::erase_if(doomed.files, stays);
  return doomed;
}

void DeleteAllButDependents(const std::string& folder) {
  const Dependents needed = dependents_of(name_of(folder));
  if (!needed.problems.empty()) return DisplayErrorFile(needed.problems);
  std::set<std::optional<Identity>> kept;
  for (const std::string& path : needed.paths) kept.insert(identity_of(path));
  Doomed doomed = all_but(kButDependents, folder + "/", [&kept](const std::string& file) {
    return kept.contains(identity_of(file));
  });
  if (!doomed.files.empty()) doomed.what += "\n" + GetLabText(kVariablesUnknown);
  ask_and_remove(std::move(doomed));
}

class Delete : public Navigator {
 public:
  Delete() : Navigator({kTitle, kStatus, "fu.del"}) {}

 private:
  void add_controls(View& view) override {
    const auto on_marked_folder = [this](void (*action)(const std::string&)) {
      return [this, action] {
        if (const auto folder = marked_folder()) action(*folder);
        refresh();
      };
    };
    if (offers_whole_folder())
      view.buttons.push_back({"QydFileDelete", kWholeFolder, on_marked_folder(DeleteAll)});
    if (in_parts_list())
      view.buttons.push_back(
          {"QydAllButDepend", kButDependentsHint, on_marked_folder(DeleteAllButDependents)});

    if (offers_current_part())
      view.hot_keys.push_back({"Hotkey1", kCurrentPart, [this] {
                                 DeleteAll(kPartsFolder + state().Selection);
                                 refresh();
                               }});
    if (has_folders()) return;
    if (contains(Path(), "/contour/"))
      view.hot_keys.push_back({"Hotkey1", kButNominalsKey, [this] { keep_nominals(); }});
    else if (contains(Path(), "/program/"))
      view.hot_keys.push_back({"Hotkey1", kButProgramKey, [this] { keep_program(); }});
    view.hot_keys.push_back(
        {"Hotkey2", kAllFilesKey, [this] {
           if (ask_and_remove({headed(kDelete, Path() + "*"), files_below(Path())}))
             UponeCallback();
         }});
  }

  void keep_nominals() {
    ask_and_remove(all_but(kButNominals, Path(),
                           [](const std::string& file) { return upper(file).ends_with(".NOM"); }));
    refresh();
  }

  void keep_program() {
    ask_and_remove(all_but(kButProgram, Path(),
                           [this](const std::string& file) { return file == Path() + "llf"; }));
    refresh();
  }

  void take_files(const Paths& marked) override {
    if (is_deep() || marked.size() > 1) {
      if (ask_and_remove({GetLabText(kMarkedFiles), marked})) UponeCallback();
    } else {
      ask_and_remove({headed(kDelete, marked[0]), marked});
      refresh();
    }
  }

  void take_typed(const Wanted& wanted) override {
    DeleteAllFiles(wanted);
    refresh();
  }
};

}  // namespace

std::unique_ptr<FileUtility> FileDel() { return std::make_unique<Delete>(); }

}  // namespace qt7::qyd
