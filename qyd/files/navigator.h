// The walk through the tree that the utilities share: from the top list into folders and back,
// and from OK to the files that the operator means.
#pragma once
#include <deque>

#include "qyd/files/file_lists.h"
#include "qyd/files/file_utility.h"

namespace qt7::qyd {

class Navigator : public FileUtility {
 public:
  struct Look {
    int title, status;
    const char* menu_file;
    Paths (*list)(const std::string& folder) = MakeSubdirList;
  };
  explicit Navigator(const Look& look);

  View view() override;
  void OkCallback() override;

 protected:
  // The actions of a utility.
  virtual void add_controls(View&) {}
  virtual void take_files(const Paths& marked) = 0;
  virtual void take_typed(const Wanted& wanted) = 0;
  virtual void take_folder(const std::string& folder) { enter(folder); }  // ends in "/"
  virtual void take_text(const std::string& typed);
  virtual bool searches_for_bare_names() const { return true; }
  virtual void UponeCallback();

  const std::string& Path() const { return path_; }  // ends in "/"; empty in the top list
  bool at_top() const { return path_.empty(); }
  bool in_parts_list() const { return path_ == kPartsFolder; }
  bool has_folders() const;
  bool offers_whole_folder() const;  // in the parts, where there are folders to choose from
  bool is_deep() const;              // below a part's folder, or in a menu's folder of files
  bool offers_current_part() const;

  // Without "/" at its end. None, with a message, when no folder is marked.
  std::optional<std::string> marked_folder() const;
  void enter(const std::string& folder);
  void refresh();
  void go_to_top();

  // A question of the utility stands in place of the list until the way back is taken.
  std::string question_;

 private:
  std::string path_of(int row) const;
  Wanted wanted_by(const std::string& typed) const;

  Look look_;
  std::string path_, first_level_;
  Paths rows_;
};

// For a utility that puts a question about each source in turn.
class AskingNavigator : public Navigator {
 public:
  using Navigator::Navigator;

 protected:
  virtual void Keyin() = 0;  // sets the question about the present source
  const Wanted& source() const { return sources_.front(); }
  bool ask_about_next();  // false when there is none

  void take_files(const Paths& marked) override;
  void take_typed(const Wanted& wanted) override;

 private:
  std::deque<Wanted> sources_;
};

}  // namespace qt7::qyd
