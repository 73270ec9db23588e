// The operator at the shell's file utilities. Backing up, deleting the current part and
// restoring each begin and end at the main window.
#pragma once
#include "tests/station/station.h"

namespace qt7::test {

class FileScreens : public Station {
 protected:
  FileScreens() { install("partfilelist", "/u/qt7/xeq/partfilelist.exe"); }

  // Presses once.
  void click(const char* name, int x = 10, int y = 10) {
    await(name);
    rest();
    hands->press_at(name, x, y);
  }
  void mark_first_row() { click("ListWidget", 20, 18); }
  void open_utility(const char* option, const char* opens = "utility") {
    open_option("Qyd9", "files", option, opens);
  }
  // The window that opens has an OK too, which must not get a press that is repeated.
  void open_option(const char* main_button, const std::string& menu, const char* option,
                   const char* opens) {
    press(main_button, menu.c_str());
    press((menu + "/BigOK").c_str(), [&] {
      hands->press(menu + "/" + option);
      return hands->sees(opens);
    });
  }
  void leave_utility() {
    press("utility/BigEscape", "files");
    press("files/BigEscape", "captions");
  }
  void type_name(const std::string& text) {
    click("InpSel");
    hands->type("InpSel", text);
  }
  // For a question after which no other follows.
  void dismiss(const char* button = "msg/BigOK") {
    await("msg");
    press(button, [&] { return !hands->sees("msg"); });
  }

  // To "/temp/backup.tar", or whichever medium is offered first. Paths are whole ones.
  void back_up(const std::vector<std::string>& paths) {
    open_utility("QydFileBackup");
    for (const std::string& path : paths) type_name(path);
    write_backup();
  }
  void write_backup() {
    await("BuOK");
    picture("shell_backup");
    press("BuOK", "msg");
    press("msg/BigOK", "medium");
    picture("shell_medium");
    press("medium/BigOK", "msg");
    dismiss();
    await("BuOK", false);
    leave_utility();
  }
  void delete_current_part() {
    open_utility("QydFileDelete");
    click("Hotkey1");
    press("utility/BigOK", "rows");
    picture("shell_delete_question");
    dismiss();
    await("Hotkey1", false);
    leave_utility();
  }
  void restore_all() {
    open_utility("QydFileRestore", "medium");
    press("medium/BigOK", "QydDoRestore");
    rest();
    picture("shell_restore");
    press("QydDoRestore", [&] { return !hands->sees("QydDoRestore"); });
    press("utility/BigOK", "msg");
    dismiss();
    press("files/BigEscape", "captions");
  }
};

}  // namespace qt7::test
