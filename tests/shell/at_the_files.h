// The file utilities without their window: the test marks, types and presses.
#pragma once
#include <unistd.h>

#include <algorithm>

#include "qyd/files/file_utility.h"
#include "qyd/files/files_window.h"
#include "qyd/station/parts.h"
#include "tests/shell/at_the_shell.h"

namespace qt7::qyd {

struct TestFilesWindow : FilesWindow {
  bool ask_about(std::string_view text, const Paths& rows) override {
    listed = rows;
    meanwhile();
    return window.ShowError(text, true);
  }
  bool show_progress(std::string_view) override { return false; }  // the operator stops it
  void end_progress() override {}
  void SaveRestore(Direction, const Media& media, Chosen then) override {
    then(media[0].device.str());
  }

  Paths listed;  // below the latest question that had a list
  std::function<void()> meanwhile = [] {};
};
inline TestFilesWindow files_window;

class AtTheFiles : public AtTheShell {
 protected:
  AtTheFiles() {
    test::copy_vocabulary(tree);
    for (const std::string name : {"partfilelist", "transmedia", "dumper", "sublibmake"})
      for (const char* extension : {"", ".exe"})
        std::filesystem::create_symlink(test::built_program(name.c_str()),
                                        tree("/u/qt7/xeq/" + name + extension));
    files_window = {};
    window.each_turn = {[] { usleep(2000); }};  // real programs are awaited
  }

  // Paths count from /u/qt7. Each file holds its own path.
  void make(const Paths& files) {
    for (const std::string& file : files) write(file, file);
  }
  void write(const std::string& file, const std::string& text) { tree.write(kTree + file, text); }
  std::string read(const std::string& file) { return tree.read(kTree + file); }
  std::filesystem::path on_disk(const std::string& file) { return tree(kTree + file); }
  Paths files_in(const std::string& folder) {
    Paths files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(on_disk(folder)))
      if (!entry.is_directory()) files.push_back(entry.path().lexically_relative(on_disk(folder)));
    std::ranges::sort(files);
    return files;
  }
  void script(const std::string& file, const std::string& lines) {
    std::filesystem::remove(on_disk(file));
    write(file, "#!/bin/sh\n" + lines + "\n");
    std::filesystem::permissions(on_disk(file), std::filesystem::perms::owner_all);
  }

  void open(std::unique_ptr<FileUtility> (*make_utility)(), const Paths& folders = {}) {
    window.shown.clear();
    utility = make_utility();
    utility->begin();
    for (const std::string& folder : folders) take({folder});
  }
  void mark(const Paths& rows) {
    const Paths all = utility->view().rows;
    utility->input = {};
    for (const std::string& row : rows) {
      ASSERT_THAT(all, testing::Contains(row));
      utility->input.marked.push_back(std::ranges::find(all, row) - all.begin());
    }
  }
  void take(const Paths& rows) { mark(rows), utility->OkCallback(); }
  void type(const std::string& text) { utility->input = {.typed = text}, utility->OkCallback(); }
  void hot_key(const char* name) { utility->input = {.hot_key = name}, utility->OkCallback(); }
  void press(const std::string& name) {
    const View view = utility->view();
    for (const auto* controls : {&view.buttons, &view.collected_buttons})
      for (const Control& control : *controls)
        if (control.name == name) return control.act();
    ADD_FAILURE() << "no button " << name;
  }

  std::unique_ptr<FileUtility> utility;
};

}  // namespace qt7::qyd
