// The operator at the shell's file utilities. Backing up, deleting the current part and
// restoring each begin and end at the main window.
#pragma once
#include "tests/station/station.h"

namespace qt7::test {

class FileScreens : public Station {
 protected:
  FileScreens() { install("partfilelist", "/u/qt7/xeq/partfilelist.exe"); }

  // Presses once. The shell drops a press while it is at work, so it must rest first.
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

  // Until the shell has been found asleep several times in a row.
  void rest() {
    const std::string file = "/proc/" + std::to_string(process_named("qyd")) + "/stat";
    int asleep = 0;
    wait_for([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      char state = 0;
      std::string skipped;
      std::ifstream(file) >> skipped >> skipped >> state;
      asleep = state == 'S' ? asleep + 1 : 0;
      return asleep == kLooks;
    });
  }
  static constexpr int kLooks = 6;
};

}  // namespace qt7::test
