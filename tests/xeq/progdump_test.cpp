// The program that was prepared last is written as text by a process of its own.
#include <gtest/gtest.h>

#include <cstdio>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/store/program/program_set.h"
#include "tests/support/build_tree.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {
namespace {

std::string progdump() {
  FILE* process = popen(test::built_program("progdump").c_str(), "r");
  std::string printed;
  for (int c = std::fgetc(process); c != EOF; c = std::fgetc(process))
    printed += static_cast<char>(c);
  EXPECT_EQ(pclose(process), 0);
  return printed;
}

TEST(ProgDump, WritesTheProgramThatWasPreparedLast) {
  const PrivateTree tree;
  copy_vocabulary(tree);
  copy_settings(tree);
  EXPECT_EQ(progdump(), "");

  ASSERT_EQ(InitConfigure(), 0);
  ASSERT_EQ(OpenDb(), 0);
  InitRTL();
  InitPass1();
  std::string path;
  ASSERT_EQ(f_InitFiles("PART", "PROG", path), -90);
  const std::string text_path = GetNameRTL(-1);
  tree.write(text_path, "a=5\n");
  tree.write(path, "");
  EXPECT_EQ(progdump(), "-200\n");  // parts of the set are missing
  for (const char* suffix : {".T", ".L", ".E"}) tree.write(text_path + suffix, "");
  EXPECT_EQ(progdump(), "0\n");
  EXPECT_EQ(tree.read(text_path), "a=5\n");  // nothing is stored that could replace it

  ASSERT_EQ(OpenAllRTL("w+"), 0);
  ASSERT_EQ(BuildRand("PROG", text_path, 0x10100, false), 0);
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(progdump(), "0\n");
    EXPECT_EQ(tree.read(text_path), "A          =5\n");
  }
  tree.write(text_path, "A = 6\n");
  std::filesystem::last_write_time(
      tree(text_path), std::filesystem::last_write_time(tree(path)) + std::chrono::seconds(1));
  EXPECT_EQ(progdump(), "-297\n");
  EXPECT_EQ(tree.read(text_path), "A = 6\n");
  CloseDb();
  CloseSysconfed();
}

}  // namespace
}  // namespace qt7::test
