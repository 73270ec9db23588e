// Backups, what comes back from them, and the media.
#include <sys/stat.h>

#include "qt7/foundation/paths.h"
#include "qyd/files/media_actions.h"
#include "qyd/station/launching.h"
#include "tests/shell/at_the_files.h"
#include "tests/support/full_disk.h"

namespace qt7::qyd {
namespace {

namespace fs = std::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Backups : public AtTheFiles {
 protected:
  void back_up(const std::string& path) {
    open(FileBack);
    type(kTree + path);
    press("BuOK");
  }
  void restore_all() {
    open(FileRest);
    press("QydDoRestore");
    utility->OkCallback();
  }
  void in_root(const std::string& commands) {
    ASSERT_EQ(std::system(("cd " + literal(tree("/").string()) + " && " + commands).c_str()), 0);
  }
};

TEST_F(Backups, ADroppedFileKeepsItsChangeAndTheOthersComeBack) {
  const std::string odd = "P/info/-\\n \"\n\t\xe4*";
  make({"part/P/program/llf", "part/P/info/a 'b'", "part/" + odd, "part/Q/x"});
  fs::create_directory(on_disk("part/P/empty"));
  back_up("part");
  EXPECT_THAT(window.shown, HasSubstr("1 " + GetLabText(157) + " or\n1 " + GetLabText(158)));
  EXPECT_THAT(window.shown, has_text(414));
  EXPECT_THAT(*utility->view().collected, IsEmpty());

  fs::remove_all(on_disk("part"));
  for (const char* file : {"part/P/program/llf", "part/P/info/a 'b'"}) write(file, "changed");
  open(FileRest, {"u/qt7/part/P/"});
  EXPECT_THAT(utility->view().rows, ElementsAre("part/P/info/a 'b'", "part/P/program/llf"));
  mark({"part/P/program/llf"});
  press("QydFileDelete");
  utility->OkCallback();
  EXPECT_TRUE(utility->is_over);
  EXPECT_EQ(read("part/P/program/llf"), "changed");
  EXPECT_EQ(read("part/P/info/a 'b'"), "part/P/info/a 'b'");
  EXPECT_THAT(files_in("part"), ElementsAre(odd, "P/info/a 'b'", "P/program/llf"));
  EXPECT_TRUE(fs::exists(on_disk("part/P/empty")));
  EXPECT_THAT(list_directory(kTree), testing::Not(Contains(HasSubstr(".staged"))));
}

TEST_F(Backups, TheListHoldsEachEntryOnceAndCountsDiskettes) {
  write("part/P/program/llf", "FILE/PRINT; \"BIG\"\n");
  write("part/P/info/BIG", std::string(1440000 - 18, 'x'));
  make({"part/P/info/OTHER"});
  open(FileBack, {"part/"});
  mark({"P/"});
  press("QydBackupPlus");
  type("P/*");
  type("P/none");
  EXPECT_THAT(window.shown, has_text(123));
  EXPECT_THAT(*utility->view().collected,
              ElementsAre("part/P/info/BIG", "part/P/program/llf", "part/P/info/OTHER"));
  utility->input = {.marked_collected = {2}};
  press("Minus");
  window.answers = {false};
  press("BuOK");
  EXPECT_THAT(window.shown, HasSubstr("2 " + GetLabText(157) + " or\n2 " + GetLabText(158)));
  EXPECT_EQ(utility->view().collected->size(), 2u);
  EXPECT_FALSE(tree.exists("/temp/backup.tar"));
}

TEST_F(Backups, AFailedOrStoppedBackupKeepsTheListAndTheOldArchive) {
  write("part/P/big", std::string(100000, 'x'));
  tree.write("/temp/backup.tar", "old");
  open(FileBack);
  type("/u/qt7/part");
  if (const test::FullDisk full(50000); true) press("BuOK");
  EXPECT_THAT(window.shown, has_text(417));

  mkfifo(tree("/temp/tape").c_str(), 0600);  // nobody reads it
  for (const auto& [media, text] : {std::pair{Media{}, 431},
                                    {Media{{1, {"none"}, {"/dev/no_such_tape"}}}, 417},
                                    {Media{{1, {"no stick"}, {"/media/backup.tar"}}}, 417},
                                    {Media{{1, {"stuck"}, {"/temp/tape"}}}, 400}}) {
    ASSERT_EQ(write_media(media), 0);
    window.shown.clear();
    window.look_s = 0.1;
    press("BuOK");
    EXPECT_THAT(window.shown, has_text(text));
  }

  ASSERT_EQ(write_media({{1, {"disk"}, {"/temp/backup.tar"}}}), 0);
  fs::create_directory_symlink("/etc", on_disk("part/link"));  // is asked about
  files_window.meanwhile = [this] { fs::remove_all(on_disk("part")); };
  window.shown.clear();
  press("BuOK");
  EXPECT_THAT(window.shown, has_text(417));
  EXPECT_THAT(*utility->view().collected, ElementsAre("part"));
  EXPECT_EQ(tree.read("/temp/backup.tar"), "old");
  EXPECT_THAT(list_directory("/temp"), ElementsAre("backup.tar", "tape"));
}

TEST_F(Backups, PartsOnAFileServerAreBackedUpAndRestoredThroughTheirLink) {
  char server[] = "/dev/shm/qt7-test-XXXXXX";  // another file system
  fs::remove(on_disk("part"));
  fs::create_directory_symlink(mkdtemp(server), on_disk("part"));
  make({"part/P/info/a", "part/P/info/gone"});
  fs::create_directory_symlink("/etc", on_disk("part/P/link"));
  files_window.meanwhile = [this] { fs::remove(on_disk("part/P/info/gone")); };
  back_up("part");
  EXPECT_THAT(files_window.listed, ElementsAre("part/P/link"));
  fs::remove_all(on_disk("part/P"));
  restore_all();
  EXPECT_TRUE(fs::is_symlink(on_disk("part")));
  EXPECT_THAT(files_in("part"), ElementsAre("P/info/a"));
  fs::remove_all(server);
}

TEST_F(Backups, OnlyFilesAndFoldersOfTheTreeAreRestored) {
  in_root(
      "echo x > x && ln -s /etc link && tar -cPf temp/backup.tar x link "
      "--transform 's|^x|u/qt7/../../etc/x|;s|^link|u/qt7/part/link|' && "
      "for name in /u/qt7/part/good u/tmp/x u/qt7/part/link; do "
      "tar -rPf temp/backup.tar x --transform \"s|^x|$name|\"; done");
  restore_all();
  EXPECT_THAT(files_window.listed,
              ElementsAre("u/qt7/../../etc/x", "u/qt7/part/link", "u/tmp/x", "u/qt7/part/link"));
  EXPECT_THAT(list_directory(kPartsFolder), ElementsAre("good"));
  EXPECT_FALSE(tree.exists("/etc") || tree.exists("/u/tmp/x"));
}

TEST_F(Backups, AMediumThatWasChangedAfterItsListBringsNoLink) {
  make({"part/P/info/a"});
  back_up("part");
  open(FileRest);
  press("QydDoRestore");
  in_root(
      "mkdir other && cp -r --parents u/qt7/part other && ln -sf /etc other/u/qt7/part/P/info/a "
      "&& tar -cf temp/backup.tar -C other u/qt7/part");
  utility->OkCallback();
  EXPECT_THAT(window.shown, has_text(424));
  EXPECT_EQ(read("part/P/info/a"), "part/P/info/a");
}

TEST_F(Backups, FoldersFromAProtectedMediumCanBeWrittenTo) {
  make({"part/P/info/a"});
  in_root("tar -cf temp/backup.tar --mode=500 u/qt7/part && rm -r u/qt7/part/P");
  restore_all();
  EXPECT_EQ(fs::status(on_disk("part/P/info")).permissions(), fs::perms::owner_all);
}

TEST_F(Backups, ADamagedMediumOrAFullDiskIsAMessageAndChangesNothing) {
  write("part/P/big", std::string(100000, 'x'));
  back_up("part");
  const std::string archive = tree.read("/temp/backup.tar");
  write("part/P/big", "newer");
  if (const test::FullDisk full(50000); true) restore_all();
  EXPECT_THAT(window.shown, has_text(424));
  EXPECT_FALSE(utility->is_over);
  EXPECT_EQ(read("part/P/big"), "newer");
  if (const test::FullDisk full(0); true) open(FileRest);
  EXPECT_THAT(files_window.listed, Contains(HasSubstr("/u/tmp: ")));

  for (const std::string& bytes : {std::string(), std::string(600, 'x'), archive.substr(0, 9000)}) {
    tree.write("/temp/backup.tar", bytes);
    open(FileRest);
    EXPECT_THAT(window.shown, has_text(421));
    EXPECT_TRUE(utility->is_over);
  }
}

TEST_F(Backups, ATextThatComesWithoutItsCompiledFilesIsNewerThanThey) {
  const Paths old = {"part/P/program/llf", "part/P/program/S", "part/P/program/S.B"};
  make(old);
  in_root("touch -d 2001-01-01 u/qt7/part/P/program/*");
  const auto then = fs::last_write_time(on_disk(old[0]));
  back_up("part");
  make({"part/P/program/llf.R"});
  fs::last_write_time(on_disk("part/P/program/llf.R"), then + std::chrono::hours(1));
  restore_all();
  EXPECT_GT(fs::last_write_time(on_disk(old[0])), then + std::chrono::hours(1));
  EXPECT_EQ(fs::last_write_time(on_disk(old[1])), then);
  EXPECT_EQ(fs::last_write_time(on_disk(old[2])), then);

  make({"part/P/program/S.R"});  // learned again since the backup
  restore_all();
  EXPECT_GE(fs::last_write_time(on_disk(old[2])),
            fs::last_write_time(on_disk("part/P/program/S.R")));
}

TEST_F(Backups, TheMediaFileIsMadeAnewAndItsFieldsMayLackTheirEnd) {
  const std::string shipped = tree.read(kMediaFile);
  fs::remove(tree(kMediaFile));
  EXPECT_EQ(media_to_edit().value().at(0).device.view(), "/temp/backup.tar");
  tree.write(kMediaFile, "");
  EXPECT_EQ(media_to_edit().value().at(0).device.view(), "/temp/backup.tar");
  EXPECT_EQ(tree.read(kMediaFile), shipped);

  tree.write(kMediaFile, std::string(12 * 80, 'x'));
  const Media media = offered_media();
  EXPECT_EQ(media.size(), 9u);
  EXPECT_EQ(media[8].device.str(), std::string(26, 'x'));
}

}  // namespace
}  // namespace qt7::qyd
