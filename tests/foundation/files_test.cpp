// Files on disk: where they stand, that a failure leaves the old one, and who may read scratch
// files.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

TEST(Paths, MoveWithTheRoot) {
  setenv("QT7_ROOT", "/srv/tree/", 1);
  const struct {
    const char *system, *real;
  } cases[] = {{"/u/qt7/xeq/XX", "/srv/tree/u/qt7/xeq/XX"},
               {"/temp", "/srv/tree/temp"},
               {"/usr/bin/MSGSRV", "/srv/tree/usr/bin/MSGSRV"},
               {"/usr/bin/vi", "/usr/bin/vi"},
               {"/usr/local/x", "/usr/local/x"},
               {"/dev/null", "/dev/null"},
               {"part/a.R", "part/a.R"},
               {"/srv/tree/u/tmp/a", "/srv/tree/u/tmp/a"}};
  for (const auto& c : cases) EXPECT_EQ(real_path(c.system), c.real);
  unsetenv("QT7_ROOT");
  EXPECT_EQ(real_path("/u/tmp/a"), "/u/tmp/a");
}

TEST(Paths, Normalise) {
  const struct {
    const char *path, *plain;
  } cases[] = {{"/u//qt7/./part/../xeq/", "/u/qt7/xeq"},
               {"/../../u", "/u"},
               {"a/../../b", "../b"},
               {"a/..", "."},
               {"/", "/"},
               {"", ""}};
  for (const auto& c : cases) EXPECT_EQ(normalised_path(c.path), c.plain) << c.path;
}

TEST(SafeFile, KeepsOldFileUntilCommit) {
  const test::PrivateTree tree;
  tree.write("/u/tmp/a", "old");
  chmod(tree("/u/tmp/a").c_str(), 0640);
  {
    SafeFile file;
    ASSERT_EQ(file.open("/u/tmp/a"), 0);
    ASSERT_EQ(file.write("half of the ne"), 0);
  }
  EXPECT_EQ(tree.read("/u/tmp/a"), "old");
  EXPECT_EQ(replace_file("/u/tmp/a", "new"), 0);
  EXPECT_EQ(tree.read("/u/tmp/a"), "new");
  struct stat status;
  stat(tree("/u/tmp/a").c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0640u);
  EXPECT_EQ(list_directory("/u/tmp"), std::vector<std::string>{"a"});
  EXPECT_EQ(replace_file("/u/no/such/folder", ""), kErrCreate);
}

// A file size limit stands in for a full disk.
TEST(SafeFile, FullDiskLeavesOldFile) {
  const test::PrivateTree tree;
  tree.write("/u/tmp/a", "old");
  const std::string large(100000, 'x');
  tree.write("/u/tmp/large", large);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit small = {5000, before.rlim_max};
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const int replaced = replace_file("/u/tmp/a", large);
  const int copied = copy_file("/u/tmp/a", "/u/tmp/large");
  setrlimit(RLIMIT_FSIZE, &before);
  signal(SIGXFSZ, SIG_DFL);
  EXPECT_EQ(replaced, kErrWrite);
  EXPECT_EQ(copied, kErrWrite);
  EXPECT_EQ(tree.read("/u/tmp/a"), "old");
}

TEST(SafeFile, CopiesAndReads) {
  const test::PrivateTree tree;
  const std::string bytes = std::string(70000, 'a') + '\0' + "end";
  tree.write("/u/tmp/a", bytes);
  EXPECT_EQ(copy_file("/u/tmp/a", "/u/tmp/a"), 0);  // onto itself: untouched
  EXPECT_EQ(copy_file("/u/tmp/b", "/u/tmp/a"), 0);
  std::string copy;
  EXPECT_EQ(read_file("/u/tmp/b", copy), 0);
  EXPECT_TRUE(copy == bytes);
  EXPECT_EQ(copy_file("/u/tmp/b", "/u/tmp/none"), kErrFileMissing);
  EXPECT_EQ(file_size("/u/tmp/b"), static_cast<int64_t>(bytes.size()));
  EXPECT_EQ(read_file("/u/tmp", copy), kErrRead);
}

TEST(SafeFile, ScratchFilesAreTheOwners) {
  const test::PrivateTree tree;
  tree.write("/u/tmp/secret", "precious");
  std::filesystem::create_symlink(tree("/u/tmp/secret"), tree("/u/tmp/link"));
  EXPECT_EQ(open_scratch("/u/tmp/link", "w"), nullptr);
  std::filesystem::create_hard_link(tree("/u/tmp/secret"), tree("/u/tmp/hard"));
  FILE* file = open_scratch("/u/tmp/hard", "w+");
  ASSERT_NE(file, nullptr);
  fputs("scratch", file);
  fclose(file);
  EXPECT_EQ(tree.read("/u/tmp/secret"), "precious");
  EXPECT_EQ(tree.read("/u/tmp/hard"), "scratch");
  struct stat status;
  stat(tree("/u/tmp/hard").c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST(Dirs, FindsFilesByExtension) {
  const test::PrivateTree tree;
  tree.write("/u/qt7/usr_data/macro/deutsch/A.MAC", "user");
  tree.write("/u/qt7/def_data/macro/deutsch/A.MAC", "shipped");
  tree.write("/u/qt7/def_data/macro/deutsch/B.PAG", "shipped");
  dirLang("deutsch");
  const struct {
    const char* name;
    int file_class, result;
    const char* path;
  } cases[] = {{"A", kMacroClass, 0, "/u/qt7/usr_data/macro/deutsch/A.MAC"},
               {"B.PAG", kPageClass, 0, "/u/qt7/def_data/macro/deutsch/B.PAG"},
               {"C", kIconClass, kErrFileMissing, "/u/qt7/def_data/icon/C.ICN"},
               {"A.PAG", kMacroClass, kErrFileExtension, ""},
               {"Dbuf", kScratchClass, 0, "/u/tmp/Dbuf"},
               {"P1", kProgramTextClass, 0, "/u/qt7/part/P1/program/llf"}};
  for (const auto& c : cases) {
    std::string path;
    EXPECT_EQ(dirPath(path, c.name, c.file_class), c.result) << c.name;
    EXPECT_EQ(path, c.path);
  }
  dirLang("english");
  EXPECT_EQ(dirEXT("X.PAG"), kPageClass);
  EXPECT_EQ(dirEXT("X"), kPlainClass);
  EXPECT_EQ(dirEXT("X.txt"), kErrFileExtension);
  EXPECT_TRUE(dirIsExt("X.HLP", kHelpClass));
}

TEST(Dirs, CopiesWholeFiles) {
  const test::PrivateTree tree;
  std::string text;
  EXPECT_EQ(filewrite("/u/tmp/a", "abc"), 0);
  EXPECT_EQ(filecat("/u/tmp/b", "/u/tmp/a"), 0);
  EXPECT_EQ(filecat("/u/tmp/b", "/u/tmp/a"), 0);
  EXPECT_EQ(fileread("/u/tmp/b", text, 6), 0);
  EXPECT_EQ(text, "abcab");
  EXPECT_EQ(fileread("/u/tmp/b", text, 1), 0);
  EXPECT_EQ(text, "");
  EXPECT_EQ(fileread("/u/tmp/none", text, 10), -1);
  EXPECT_EQ(filecopy("/u/tmp/b", "/u/tmp/none"), -1);
  EXPECT_EQ(filecopy("/u/none/b", "/u/tmp/a"), -1);
  EXPECT_EQ(tree.read("/u/tmp/b"), "abcabc");
}

}  // namespace
}  // namespace qt7
