// Files on disk: where they stand, that a failure leaves the old one, and who may read scratch
// files.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>

#include "qt7/foundation/error_codes.h"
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

}  // namespace
}  // namespace qt7
