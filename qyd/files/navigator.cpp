#include "qyd/files/navigator.h"

#include <algorithm>

#include "qt7/foundation/paths.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text { kBadPath = 70, kUpOne = 243, kMarkAFolder = 405 };

bool is_folder_row(const std::string& row) { return row.ends_with('/'); }

}  // namespace

Navigator::Navigator(const Look& look) : FileUtility(look.title), look_(look) { refresh(); }

View Navigator::view() {
  View view = {.status = look_.status, .question = question_};
  if (question_.empty()) {
    view.header = shown(path_);
    view.rows = shown(rows_);
    view.several = !has_folders();
  }
  if (!at_top() || !question_.empty())
    view.buttons.push_back({"QydUpOne", kUpOne, [this] { UponeCallback(); }});
  add_controls(view);
  return view;
}

void Navigator::OkCallback() {
  if (!input.marked.empty()) {
    Paths marked;
    for (const int row : input.marked) marked.push_back(path_of(row));
    input = {};
    return is_folder_row(marked[0]) ? take_folder(marked[0]) : take_files(marked);
  }
  for (const Control& key : view().hot_keys)
    if (key.name == input.hot_key) return input = {}, key.act();
  if (!input.typed.empty()) take_text(std::string(input.typed));
}

void Navigator::take_text(const std::string& typed) {
  if (at_top() && !typed.starts_with('/')) return (void)ShowError(GetLabText(kBadPath));
  take_typed(wanted_by(typed));
}

void Navigator::UponeCallback() {
  input = {};
  if (!question_.empty())
    question_.clear();
  else
    path_ = path_ == first_level_ ? "" : folder_of(path_.substr(0, path_.size() - 1));
  refresh();
}

bool Navigator::has_folders() const { return std::ranges::any_of(rows_, is_folder_row); }

bool Navigator::offers_whole_folder() const {
  return question_.empty() && path_.starts_with(kPartsFolder) && has_folders();
}

bool Navigator::is_deep() const {
  if (!path_.starts_with(kPartsFolder)) return path_ != first_level_ || !has_folders();
  return std::ranges::count(path_.substr(kPartsFolder.size()), '/') > 1;
}

bool Navigator::offers_current_part() const {
  return question_.empty() && at_top() && !state().Selection.empty();
}

std::optional<std::string> Navigator::marked_folder() const {
  if (!input.marked.empty())
    if (const std::string path = path_of(input.marked[0]);
        is_folder_row(path) && StatFile(path) == Kind::kFolder)
      return normalised_path(path);
  tell(GetLabText(kMarkAFolder));
  return {};
}

void Navigator::enter(const std::string& folder) {
  if (at_top()) first_level_ = folder;
  path_ = folder;
  refresh();
}

void Navigator::refresh() {
  rows_ = at_top() ? MakeNewFileList(look_.menu_file) : look_.list(path_);
}

void Navigator::go_to_top() {
  path_.clear();
  refresh();
}

std::string Navigator::path_of(int row) const {
  if (!at_top()) return path_ + rows_.at(row);
  const bool is_current_part = row == 0 && !state().Selection.empty();
  return normalised_path((is_current_part ? kPartsFolder : kTree) + rows_.at(row)) + "/";
}

Wanted Navigator::wanted_by(const std::string& typed) const {
  if (searches_for_bare_names() && has_folders() && !contains(typed, "/")) {
    const char* between = !in_parts_list() ? "*/" : typed == "llf" ? "*/program/" : "*/*/";
    return {path_ + between + typed, path_ + typed};
  }
  const Wanted as_typed = {whole_path(path_, typed)};
  const std::string converted = folder_of(as_typed.path) + ConvertToUpper(as_typed.path);
  if (converted == as_typed.path || file_exists(as_typed.path) || !as_typed.files().empty())
    return as_typed;
  return {converted};
}

bool AskingNavigator::ask_about_next() {
  if (sources_.size() < 2) return false;
  sources_.pop_front();
  Keyin();
  return true;
}

void AskingNavigator::take_files(const Paths& marked) {
  sources_.clear();
  for (const std::string& path : marked) sources_.push_back(picked(path));
  Keyin();
}

void AskingNavigator::take_typed(const Wanted& wanted) {
  sources_ = {wanted};
  Keyin();
}

}  // namespace qt7::qyd
