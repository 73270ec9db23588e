// The file utilities through their windows.
#include "tests/station/file_screens.h"

#include <sys/stat.h>

namespace qt7::test {
namespace {

TEST_F(FileScreens, APartIsBackedUpDeletedRestoredAndRunsWithScreenshots) {
  ASSERT_EQ(sim::store_program("P", "PROGRAM/PAUSE; \"Turn the part\"\n"), 0);
  start_off_line();
  load_first_part();
  back_up({"/u/qt7/part/P"});
  delete_current_part();
  EXPECT_FALSE(tree.exists("/u/qt7/part/P"));
  restore_all();
  load_first_part();
  execute();
  await("xpauseOK");
}

TEST_F(FileScreens, BlocksAreEditedAndTheProgramRunsStepByStep) {
  install("blockmover", "/u/qt7/xeq/blockmover.exe");
  ASSERT_EQ(sim::store_program("P", "PROGRAM/PAUSE; \"Turn the part\"\nV = NOSUCH\n"), 0);
  start_off_line();
  load_first_part();
  open_utility("QydBlockEdit");
  type_name("/u/qt7/part/P");
  press("bICON2", "bEDITA");
  press("bCUT", [&] { return !hands->sees("bEDITA"); });
  press("bOK", "msgeOK");
  press("msgeOK", [&] { return !hands->sees("msgeOK"); });
  press("bESC", "msgeOK");
  press("msgeOK", [&] { return !hands->sees("bESC"); });
  EXPECT_EQ(tree.read("/u/qt7/part/P/program/llf"), "PROGRAM/PAUSE; \"Turn the part\"\n");
  leave_utility();
  choose("Qyd4", "QydStep");
  press("BigOK", "captions");
  press("xstepCONTROL_Continue", "xpauseOK");
}

TEST_F(FileScreens, APartIsRestoredWithItsDependentsIntoAnotherTreeAndRunsThere) {
  namespace fs = std::filesystem;
  fs::create_directory(tree("/first"));
  for (const std::string folder : {"/u", "/usr", "/temp"})
    fs::copy(tree(folder), tree("/first" + folder),
             fs::copy_options::recursive | fs::copy_options::copy_symlinks);
  setenv("QT7_ROOT", tree("/first").c_str(), 1);
  ASSERT_EQ(sim::store_program("P", "EXEC/SUBROUTINE; S\nPROGRAM/PAUSE; \"Done\"\n"), 0);
  tree.write("/first/u/qt7/part/P/info/NOTE", "Mind the burr.\n");
  tree.write("/first/u/qt7/usr_data/sub/S",
             "S = SUBROUTINE/START;\nFILE/COPY; \"NOTE\", \"TWIN\"\nSUBROUTINE/END;\n");
  tree.write("/first/u/tmp/script", ".I USER\n.O USER\n.S S\n");
  ASSERT_EQ(run("sublibmake", {"/u/tmp/script"}), 0);
  start_off_line();
  open_utility("QydFileBackup");
  click("utility/BigOK");  // the parts
  click("QydBackupPlus");
  write_backup();
  end_system();

  fs::rename(tree("/first/temp/backup.tar"), tree("/temp/backup.tar"));
  fs::remove_all(tree("/first"));
  setenv("QT7_ROOT", tree("/").c_str(), 1);
  start_off_line();
  restore_all();
  load_first_part();
  execute();
  await("xpauseOK");
  EXPECT_EQ(tree.read("/u/qt7/part/P/info/TWIN"), "Mind the burr.\n");
}

TEST_F(FileScreens, FilesAreCopiedAndPrintedAndMediaSwitchedWithScreenshots) {
  tree.write("/u/qt7/part/A/info/NOTE", "Mind the burr.\n");
  start_station();
  open_utility("QydFileCopy");
  picture("shell_copy");
  click("utility/BigOK");  // the parts
  await("QydEntireDir");
  picture("shell_copy_parts");
  click("QydEntireDir");
  await("ListWidget", false);
  picture("shell_copy_question");
  type_name("part/B");
  press("msg/BigOK", [&] { return tree.exists("/u/qt7/part/B/info/NOTE"); });
  dismiss();
  leave_utility();

  open_utility("QydFilePrint");
  for (int level = 0; level < 3; ++level) click("utility/BigOK");
  rest();
  mark_first_row();
  rest();
  picture("shell_print_list");
  click("utility/BigOK");
  click("wPrint");
  rest();
  picture("shell_print_question");
  click("utility/BigOK");
  EXPECT_TRUE(
      wait_for([&] { return tree.read("/temp/printer.prn").find("burr") != std::string::npos; }));
  leave_utility();

  open_option("Qyd8", "utilities", "QydMedia", "media");
  click("medium2");
  picture("shell_media");
  press("media/BigOK", "msg");
  dismiss();
  await("utilities");
  EXPECT_EQ(tree.read("/u/qt7/sys_data/files/media.bin").at(2 * 80), 1);
}

TEST_F(FileScreens, ABackupThatHangsIsStoppedAndKeepsItsListWithScreenshot) {
  mkfifo(tree("/temp/backup.tar").c_str(), 0600);  // nobody reads it
  start_off_line();
  open_utility("QydFileBackup");
  click("AllParts");
  press("utility/BigOK", "BuOK");
  press("BuOK", "msg");
  press("msg/BigOK", "medium");
  press("medium/BigOK", "progress");
  picture("shell_progress");
  press("progress/BigEscape", "msg");
  dismiss();
  EXPECT_EQ(process_named("tar"), 0);
  await("BuOK");
}

}  // namespace
}  // namespace qt7::test
