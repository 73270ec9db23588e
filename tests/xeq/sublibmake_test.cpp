// Subroutine texts become libraries, and libraries become texts again.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstring>

#include "qt7/foundation/language/switch_db.h"
#include "tests/support/full_disk.h"
#include "tests/xeq/tool_run.h"
#include "xeq/library_builder.h"

namespace qt7::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

class LibraryBuilder : public ToolRun {
 protected:
  LibraryBuilder() { directories = ".I PATH /u/tmp/in\n.O PATH /u/tmp/out/\n"; }

  int run(const std::string& lines) { return ToolRun::run(library_builder, directories + lines); }
  void subroutine(const std::string& name, const std::string& body = "A = 5\n") {
    tree.write("/u/tmp/in/" + name, name + " = SUBROUTINE/START;\n" + body + "SUBROUTINE/END;\n");
  }
  std::string text_of(const std::string& name) const { return tree.read("/u/tmp/out/" + name); }

  std::string directories;
};

TEST_F(LibraryBuilder, MakesTheFileThatOtherProgramsRead) {
  subroutine("SUB1");
  ASSERT_EQ(run(".P SUB1\n.L SUBS\n"), 0) << printed;
  EXPECT_EQ(printed, "");
  const std::string bytes = tree.read("/u/tmp/out/SUBS.B");
  ASSERT_GT(bytes.size(), 68u);
  int32_t type, programs;
  int64_t starts[4];
  std::memcpy(&type, bytes.data() + 8, 4);
  std::memcpy(&programs, bytes.data() + 12, 4);
  std::memcpy(starts, bytes.data() + 36, sizeof starts);
  EXPECT_EQ(type, 0x20200);
  EXPECT_EQ(programs, 1);
  EXPECT_STREQ(bytes.c_str() + 20, "SUB1");
  EXPECT_EQ(starts[0], 68);
  ASSERT_EQ(starts[3] - starts[2], 4 * 40);
  const char* names[] = {"SUB1", "A", "subr/end;", ""};
  for (int i = 0; i < 4; ++i) EXPECT_STREQ(bytes.c_str() + starts[2] + i * 40, names[i]);

  std::filesystem::copy(tree("/u/tmp/out/SUBS.B"), tree("/u/tmp/in/SUBS.B"));
  ASSERT_EQ(run(".X SUBS\n"), 0) << printed;
  EXPECT_EQ(text_of("SUB1"),
            "SUB1       = SUBROUTINE/START;\n"
            "A          = 5\n"
            "             SUBROUTINE/END;\n");
  EXPECT_THAT(names_in("/u/tmp"), UnorderedElementsAre("SCRIPT", "QT7_TOOLS"));
}

TEST_F(LibraryBuilder, MergesTextsAndLibrariesEvenIntoASource) {
  directories = ".I PATH /u/tmp/in\n.O PATH /u/tmp/in\n";
  for (const char* name : {"C", "A", "E", "B", "D"})
    subroutine(name, "! about " + std::string(name) + "\nX = 1\n");
  ASSERT_EQ(run(".P C E A ! the first three\n.L LIB\n"), 0) << printed;
  ASSERT_EQ(run(".P D LIB B\n.LR LIB\n"), 0) << printed;
  ASSERT_EQ(run(".V LIB\n"), 0);
  EXPECT_THAT(printed, HasSubstr("/u/tmp/in/LIB.B\n Type of file       = 164352\n"));
  EXPECT_THAT(printed, HasSubstr(" Number of programs = 5\n Note: This library is READ ONLY\n"));
  for (const char* row :
       {"\n  1:               A ", "\n  2:               B ", "\n  5:               E "})
    EXPECT_THAT(printed, HasSubstr(row));
  EXPECT_EQ(run(".X LIB\n"), 100);
  EXPECT_THAT(printed, HasSubstr("Library LIB is READ ONLY (extract will not work)\n"));

  ASSERT_EQ(run(".P LIB\n.L LIB\n"), 0) << printed;
  directories = ".I PATH /u/tmp/in\n.O PATH /u/tmp/out\n";
  ASSERT_EQ(run(".X LIB D b\n"), 0) << printed;
  EXPECT_THAT(names_in("/u/tmp/out"), UnorderedElementsAre("D", "B"));
  EXPECT_THAT(text_of("B"), HasSubstr("! about B\n"));
}

TEST_F(LibraryBuilder, TenRoundsLeaveTheSameText) {
  subroutine("SUB", "! a remark\nA = 5\nT = \"a \\\" b\"\nTEXT/WRITE;{\nfirst line\n  second\n}\n");
  std::string first;
  for (int round = 0; round < 10; ++round) {
    ASSERT_EQ(run(".P SUB\n.L LIB\n"), 0) << printed;
    std::filesystem::rename(tree("/u/tmp/out/LIB.B"), tree("/u/tmp/in/LIB.B"));
    ASSERT_EQ(run(".X LIB\n"), 0) << printed;
    if (round == 0) first = text_of("SUB");
    ASSERT_EQ(text_of("SUB"), first);
    tree.write("/u/tmp/in/SUB", first);
  }
  EXPECT_THAT(first, HasSubstr("first line\n  second\n"));
}

TEST_F(LibraryBuilder, AFailureLeavesTheOldLibraryAndNoScratchFiles) {
  subroutine("GOOD");
  ASSERT_EQ(run(".P GOOD\n.L LIB\n"), 0) << printed;
  const std::string old = tree.read("/u/tmp/out/LIB.B");
  tree.write("/u/tmp/in/SUB1", "SUB2 = SUBROUTINE/START;\nSUBROUTINE/END;\n");
  subroutine("BAD", "A = 5\n  NO/SUCH; THING\n");
  tree.write("/u/tmp/in/DAMAGED.B", old.substr(0, 60));

  struct Case {
    std::string lines;
    int status;
    std::string printed;
  };
  for (const Case& c : {
           Case{".P GOOD SUB1\n.L LIB\n", 100, "file SUB1, line 1: SUB2 = SUBROUTINE/START;\n"},
           {".P GOOD BAD\n.L LIB\n", 100, "file BAD, line 3: NO/SUCH; THING\n"},
           {".P DAMAGED\n.L LIB\n", 100, "file DAMAGED\n"},
           {".P NONE\n.L LIB\n", 100, "file NONE\n"},
           {".P GOOD\n.L LIB/LIB\n", 256 - 243, "line 4, argument 2\n.L LIB/LIB\n"},
           {"\n! nothing\n.L LIB\n", 255, "line 5, argument 1\n.L LIB\n"},
           {".P GOOD\n.L\n", 1, "line 4, argument 1\n.L\n"},
           {".P ! GOOD\n", 1, "line 3, argument 1\n"},
           {".I\n", 4, "line 3, argument 1\n"},
           {".I ELSEWHERE\n", 3, "line 3, argument 2\n"},
           {".I PATH\n", 2, "line 3, argument 2\n"},
       }) {
    SCOPED_TRACE(c.lines);
    EXPECT_EQ(run(c.lines), c.status);
    EXPECT_THAT(printed, HasSubstr(c.printed));
    EXPECT_THAT(printed, HasSubstr("\nERROR: "));
    EXPECT_EQ(tree.read("/u/tmp/out/LIB.B"), old);
    EXPECT_THAT(names_in("/u/tmp/out"), UnorderedElementsAre("LIB.B"));
    EXPECT_THAT(names_in("/u/tmp"), UnorderedElementsAre("SCRIPT", "QT7_TOOLS"));
  }
}

TEST_F(LibraryBuilder, AForeignLibraryWritesOnlyIntoTheOutputDirectory) {
  subroutine("SUBSUB");
  ASSERT_EQ(run(".P SUBSUB\n.L LIB\n"), 0) << printed;
  std::string bytes = tree.read("/u/tmp/out/LIB.B");
  bytes.replace(20, 6, "../BAD");
  tree.write("/u/tmp/in/LIB.B", bytes);
  EXPECT_EQ(run(".X LIB\n"), 256 - 239);
  EXPECT_FALSE(tree.exists("/u/tmp/BAD"));
}

TEST_F(LibraryBuilder, AFullDiskLeavesTheOldLibrary) {
  subroutine("GOOD");
  ASSERT_EQ(run(".P GOOD\n.L LIB\n"), 0) << printed;
  const std::string old = tree.read("/u/tmp/out/LIB.B");
  subroutine("OTHER");
  signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  for (const rlim_t room : {100, 600, 1000, 1500}) {
    SCOPED_TRACE(room);
    const rlimit small = {room, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const int status = run(".P GOOD OTHER\n.L LIB\n");
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_NE(status, 0);
    EXPECT_EQ(tree.read("/u/tmp/out/LIB.B"), old);
    EXPECT_THAT(names_in("/u/tmp/out"), UnorderedElementsAre("LIB.B"));
    EXPECT_THAT(names_in("/u/tmp"), UnorderedElementsAre("SCRIPT", "QT7_TOOLS"));
  }
}

TEST_F(LibraryBuilder, AFailureLeavesTheOldStoredProgram) {
  subroutine("SUB1");
  ASSERT_EQ(run(".S SUB1\n"), 0) << printed;
  const auto files = testing::UnorderedElementsAre("SUB1.R", "SUB1.T", "SUB1.L", "SUB1.E");
  EXPECT_THAT(names_in("/u/tmp/out"), files);
  const std::string old = tree.read("/u/tmp/out/SUB1.R");
  subroutine("SUB1", "NO/SUCH; THING\n");
  EXPECT_EQ(run(".S SUB1\n"), 100);
  subroutine("SUB1", "B = 6\nC = 7\n");
  {
    const FullDisk full(old.size());
    EXPECT_EQ(run(".S SUB1\n"), 100);
  }
  EXPECT_EQ(tree.read("/u/tmp/out/SUB1.R"), old);
  ASSERT_EQ(run(".S SUB1\n"), 0) << printed;
  EXPECT_NE(tree.read("/u/tmp/out/SUB1.R"), old);
  EXPECT_THAT(names_in("/u/tmp/out"), files);
}

TEST_F(LibraryBuilder, SeveralAtOnceKeepOutOfEachOthersFiles) {
  constexpr int kRuns = 4;
  for (int n = 0; n < kRuns; ++n) {
    const std::string name = "S" + std::to_string(n);
    subroutine(name);
    tree.write("/u/tmp/in/SCRIPT" + name, directories + ".P " + name + "\n.L L" + name + "\n");
  }
  for (int n = 0; n < kRuns; ++n)
    if (fork() == 0) {
      std::string path = "/u/tmp/in/SCRIPTS" + std::to_string(n);
      char* arguments[] = {path.data(), path.data()};
      _exit(run_tool(library_builder, 2, arguments));
    }
  for (int n = 0; n < kRuns; ++n) {
    int status = 0;
    wait(&status);
    EXPECT_EQ(status, 0);
  }
  for (int n = 0; n < kRuns; ++n) {
    const std::string name = "S" + std::to_string(n);
    EXPECT_STREQ(tree.read("/u/tmp/out/L" + name + ".B").c_str() + 20, name.c_str());
  }
}

TEST_F(LibraryBuilder, RefusesReservedNamesAsLabels) {
  subroutine("SUB1", "SHAFT = GEOM/CIRCLE;\n");
  EXPECT_NE(run(".P SUB1\n.L SUBS\n"), 0);
  EXPECT_THAT(printed, HasSubstr("This name belongs to the system"));
}

}  // namespace
}  // namespace qt7::test
