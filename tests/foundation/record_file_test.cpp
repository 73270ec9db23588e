// Where data files stand, and that records of one layout never meet those of another.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cerrno>
#include <csignal>
#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/paths.h"
#include "tests/support/fakes.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

struct Tip {
  NamedRecord start;
  char rest[584 - sizeof(NamedRecord)];
};
constexpr const char* kTips = "/u/qt7/run_data/tip/tips";

std::string bytes_of(const FileHead& head) {
  return std::string(reinterpret_cast<const char*>(&head), sizeof head);
}

int put_tip(const char* name, char mark) {
  FileHead head;
  Tip tip;
  const int found = f_ReadRecName("tips", name, kTipFile, head, &tip);
  if (found < 0 && found != kErrNoRecord && found != kErrFileMissing) return found;
  tip.rest[0] = mark;
  return f_WriteRec("tips", kTipFile, head, &tip);
}

TEST(FileKinds, Names) {
  const test::PrivateTree tree;
  f_MakeDefPart("P1");
  const std::string long_part = "/abcdefghijklmno/x";
  const struct {
    std::string name;
    int kind, result;
    const char* path;
  } cases[] = {{"features", kFeatureFile, 0, "/u/qt7/part/P1/feature/features"},
               {"_fontlist", kMiscFile, 0, "/u/qt7/usr_data/misc/efontlist"},
               {"BOX", kMacroFile, 0, "/u/qt7/usr_data/macro/english/BOX"},
               {"/u/tmp/x", kTipFile, 0, "/u/tmp/x"},
               {"a b", kTipFile, kErrNameCharacter, ""},
               {"a/b", kTipFile, kErrNameCharacter, ""},
               {"", kTipFile, kErrNameCharacter, ""},
               {"x;rm", kTipFile, kErrNameCharacter, ""},
               {"abcdefghijklmno", kTipFile, kErrNameTooLong, ""},
               {long_part, kTipFile, kErrNameTooLong, ""},
               {"a", kFileKinds, kErrBadRequest, ""}};
  for (const auto& c : cases) {
    std::string path;
    EXPECT_EQ(f_MakeName(c.name, c.kind, path), c.result) << c.name;
    EXPECT_EQ(path, c.path);
  }
}

TEST(FileKinds, ShippedDefaultsStandIn) {
  const test::PrivateTree tree;
  const std::string user = "/u/qt7/usr_data/misc/econstants",
                    shipped = "/u/qt7/def_data/misc/econstants";
  std::string path;
  EXPECT_EQ(f_FileExists("_constants", kMiscFile, 0, path), kErrFileMissing);
  tree.write(shipped, "A = 1\n");
  EXPECT_EQ(f_FileExists("_constants", kMiscFile, 0, path), 0);
  EXPECT_EQ(path, shipped);
  tree.write(user, "");
  EXPECT_EQ(f_FileExists("_constants", kMiscFile, 0, path), 0);
  EXPECT_EQ(path, shipped);
  EXPECT_EQ(f_FileExists("_constants", kMiscFile, 4, path), 0);
  EXPECT_EQ(path, user);
  EXPECT_EQ(f_FileExists("_constants", kMiscFile, 3, path), kErrBadRequest);

  std::string icon;
  EXPECT_EQ(GetDefIcon(38103, icon, path), kErrFileMissing);
  EXPECT_EQ(icon, "G_CIRCLE.ICN");
  EXPECT_EQ(path, "");
  tree.write("/u/qt7/def_data/icon/BLOCKMOVER_DEF.ICN", "x");
  EXPECT_EQ(GetDefIcon(1, icon, path), 0);
  EXPECT_EQ(path, "/u/qt7/def_data/icon/BLOCKMOVER_DEF.ICN");
}

TEST(FileKinds, CurrentPart) {
  const test::PrivateTree tree;
  std::string path;
  EXPECT_EQ(f_InitFiles("BLOCK7", "MAIN", path), kErrFileMissing);
  EXPECT_EQ(path, "/u/qt7/part/BLOCK7/program/MAIN.R");
  EXPECT_EQ(tree.read("/u/tmp/LLF_NAMES"), "BLOCK7\nMAIN\n");
  tree.write(path, "records");
  EXPECT_EQ(f_InitFiles("BLOCK7", "MAIN", path), 0);

  std::filesystem::create_directories(tree("/u/jobs/a"));
  EXPECT_EQ(f_MakePath("/u/jobs/a"), 0);
  EXPECT_EQ(f_MakeName("features", kFeatureFile, path), 0);
  EXPECT_EQ(path, "/u/jobs/a/features");

  // A part that can take no files leaves the old one in place.
  tree.write("/u/jobs/plain", "a file, not a directory");
  EXPECT_EQ(f_MakePath("/u/jobs/plain"), kErrCreate);
  EXPECT_EQ(error_subject().name, std::string("/u/jobs/plain (") + std::strerror(ENOTDIR) + ")");
  EXPECT_EQ(default_part_path(), "/u/jobs/a/");
  EXPECT_EQ(f_MakePath("jobs/b"), kErrNotAbsolute);
  EXPECT_EQ(f_InitFiles("..", "MAIN", path), kErrNameCharacter);
  EXPECT_EQ(default_part_path(), "/u/jobs/a/");
}

TEST(RecordFile, NamedRecords) {
  const test::PrivateTree tree;
  FileHead head;
  Tip tip;
  EXPECT_EQ(f_ReadRecName("tips", "T1", kTipFile, head, &tip), kErrFileMissing);
  EXPECT_EQ(tip.start.offset, 12);
  for (const char* name : {"T1", "T2", "T3"}) ASSERT_EQ(put_tip(name, name[1]), 0);
  ASSERT_EQ(put_tip("T2", 'x'), 0);
  EXPECT_EQ(file_size(kTips), 12 + 3 * 584);
  EXPECT_EQ(f_ReadRecName("tips", "T2", kTipFile, head, &tip), 1);
  EXPECT_EQ(tip.rest[0], 'x');
  EXPECT_EQ(f_ReadRecName("tips", "T", kTipFile, head, &tip), kErrNoRecord);
  EXPECT_EQ(tip.start.offset, 12 + 3 * 584);
  EXPECT_EQ(f_ReadRecByte("tips", 12 + 2 * 584, kTipFile, head, &tip), 0);
  EXPECT_EQ(tip.start.name.view(), "T3");
  EXPECT_EQ(f_ReadRecByte("tips", 0, kTipFile, head, &tip), kErrOffset);

  tip.start.offset = 100;  // through the first record
  EXPECT_EQ(f_WriteRec("tips", kTipFile, head, &tip), kErrOffset);
  EXPECT_EQ(f_ReadRecName("tips", "T1", kTipFile, head, &tip), 0);
  EXPECT_EQ(tip.rest[0], '1');
}

TEST(RecordFile, OlderLayoutStaysUntouched) {
  const test::PrivateTree tree;
  const std::string older = bytes_of({5, 5020, 1}) + std::string(584, 'o');
  tree.write(kTips, older);
  FileHead head;
  EXPECT_EQ(f_ReadOpen("tips", kTipFile, head), kErrFileVersion);
  EXPECT_EQ(f_ReadOpen("tips", 39, head), 0);
  f_ReadClose();
  f_SetFileHead(kTipFile, head);
  Tip tip = {};
  tip.start.offset = 12;
  EXPECT_EQ(f_WriteRec("tips", kTipFile, head, &tip), kErrFileVersion);
  EXPECT_EQ(tree.read(kTips), older);

  tree.write(kTips, "\6\0\0");
  EXPECT_EQ(f_ReadOpen("tips", kTipFile, head), kErrHeadUnreadable);
  EXPECT_EQ(f_WriteRec("tips", kTipFile, head, &tip), kErrHeadUnreadable);
  std::string path;
  FILE* file;
  ASSERT_EQ(f_WriteFileHead("tips", kTipFile, path, head, file), 0);
  fclose(file);
  EXPECT_EQ(f_ReadOpen("tips", kTipFile, head), kErrOnlyHead);
}

TEST(RecordFile, CopiesKeepTheTargetOnFailure) {
  const test::PrivateTree tree;
  ASSERT_EQ(put_tip("T1", '1'), 0);
  const std::string one_tip = tree.read(kTips);
  EXPECT_EQ(f_Copy("tips", "tips", 0, kTipFile), 0);
  EXPECT_EQ(tree.read(kTips), one_tip);

  const std::string target = "/u/qt7/run_data/tip/saved";
  tree.write(target, "old");
  fakes().DoFileConfirm = [](int, std::string_view, std::string_view) { return kErrRefused; };
  EXPECT_EQ(f_Copy("tips", "saved", 100, kTipFile), kErrRefused);
  EXPECT_EQ(f_DeleteFile("saved", 104, kTipFile), kErrRefused);
  fakes() = {};
  EXPECT_EQ(f_Copy("nothing", "saved", 0, kTipFile), kErrFileMissing);

  signal(SIGXFSZ, SIG_IGN);  // as on a full disk
  const rlimit little = {100, RLIM_INFINITY}, much = {RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &little);
  const int copied = f_Copy("tips", "saved", 0, kTipFile), appended = f_AppendBlind(kTips, target);
  setrlimit(RLIMIT_FSIZE, &much);
  EXPECT_EQ(copied, kErrWrite);
  EXPECT_EQ(appended, kErrWrite);
  EXPECT_EQ(tree.read(target), "old");

  EXPECT_EQ(f_Copy("tips", "saved", 0, kTipFile), 0);
  EXPECT_EQ(tree.read(target), one_tip);
  EXPECT_EQ(f_AppendBlind(kTips, target), 0);
  EXPECT_EQ(file_size(target), 12 + 2 * 584);
  tree.write("/u/tmp/empty", "");
  EXPECT_EQ(f_AppendBlind("/u/tmp/empty", target), kErrFileMissing);
  EXPECT_EQ(f_CopyBlind(kTips, kTips), 0);
  EXPECT_EQ(tree.read(kTips), one_tip);
  EXPECT_EQ(f_DeleteFile("saved", 0, kTipFile), 0);
  EXPECT_EQ(f_DeleteFile("saved", 0, kTipFile), kErrRemove);
}

}  // namespace
}  // namespace qt7
