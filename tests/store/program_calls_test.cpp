// Subroutines are found in the part's own files and in libraries, and opened at the next level.
#include <gmock/gmock.h>

#include <cstring>
#include <random>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/program/view_blocks.h"
#include "tests/store/stored_program.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;

class Calls : public StoredProgram {
 protected:
  Calls() {
    std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
    std::filesystem::create_directories(tree("/u/qt7/def_data/sub"));
    std::filesystem::create_directories(tree("/u/qt7/part/P/contour"));
    OpenStdLibsRTL();
    open("w+");
  }
  ~Calls() override { fakes() = {}; }

  // A subroutine with one command of that code, a text and a label.
  void make(const std::string& folder, const std::string& name, int32_t code,
            const std::string& file = {}) {
    SubLevel = 1;
    LookUp entry;
    ASSERT_EQ(MakeStdAloneRTL(1, 0x2010A, folder, file.empty() ? name : file, name, "w+", entry),
              0);
    fill(name, code);
    SubLevel = 0;
  }
  static void fill(const std::string& name, int32_t code) {
    Co co = command(code, 1, {"A"});
    ASSERT_EQ(SaveTextBufferRTL(co, "text of " + name), 0);
    ASSERT_EQ(AppendCoRTL(co), 0);
    LabelRTL label;
    label.name = name;
    label.CommandOffset = co.CommOffset;
    ASSERT_EQ(WriteLabelRTL(true, label), 0);
    ASSERT_EQ(WriteBlockRTL(true), 0);
  }
  void make_library(const std::string& file, const std::string& name, int32_t code) {
    make("/u/tmp/", name, code, file);
    SubLevel = 1;
    ASSERT_EQ(MakeLib1RTL(), 0);
    SubLevel = 0;
  }
  // Calls it and gives the code of its first command, or the call's error.
  int call(const std::string& name, int32_t code = 9201) {
    Co co = command(code, 1, {name, "ONE", "TWO"});
    if (const int bad = GetSubRTL(co)) return bad;
    EXPECT_EQ(SubLevel, 1);
    const std::vector<int32_t> found = codes();
    EXPECT_EQ(found.size(), 1u);
    EXPECT_EQ(ReadErrorRTL(), 0);
    EXPECT_EQ(CloseAllRTL(kLeaveLevel), 0);
    SubLevel = 0;
    return found.empty() ? 0 : found[0];
  }
};

TEST_F(Calls, GoToTheFirstPlaceThatHasTheName) {
  make_library("LIB1", "SUB", 11);
  make_library("LIB2", "SUB", 12);
  make_library("LIB3", "OTHER", 13);
  ASSERT_EQ(OpenLibPriRTL(0, "one", 2, "/u/tmp/LIB1"), 0);
  ASSERT_EQ(OpenLibPriRTL(1, "two", 2, "/u/tmp/LIB2.B"), 0);
  ASSERT_EQ(OpenLibPriRTL(2, "three", 2, "/u/tmp/LIB3"), 0);
  EXPECT_EQ(FindLDRTL("two"), 1);
  EXPECT_EQ(FindLDSlotRTL(), 3);
  EXPECT_EQ(call("SUB"), 11);
  EXPECT_EQ(call("OTHER"), 13);
  make("/u/qt7/def_data/sub/", "SUB", 10);
  EXPECT_EQ(call("SUB"), 10) << "the shipped subroutines come before libraries";
  make("/u/qt7/usr_data/sub/", "SUB", 9);
  EXPECT_EQ(call("SUB"), 9) << "and the user's before those";
  for (const char* file : {"SUB.R", "SUB.T", "SUB.L", "SUB.E"}) {
    std::filesystem::remove(tree(std::string("/u/qt7/usr_data/sub/") + file));
    std::filesystem::remove(tree(std::string("/u/qt7/def_data/sub/") + file));
  }

  ASSERT_EQ(CloseLibPriRTL(0), 0);
  EXPECT_EQ(call("SUB"), 12);
  std::vector<NameRecord> names;
  ASSERT_EQ(ListOpenLibsRTL(5, names), 2);
  EXPECT_EQ(names[1].name, "three");
  EXPECT_EQ(ListSubsRTL(1, names), -235);
  EXPECT_EQ(call("GONE"), -250);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(call("GONE"), -1250);
  EXPECT_EQ(call("THIRTEENCHARS"), -230);
  EXPECT_EQ(call("THIRTEENCHARS", 13101), -332);
  EXPECT_EQ(call(""), -256);
}

TEST_F(Calls, PreferAProgramThatWasLearnedAgainToItsFormerLibrary) {
  const std::string own = "/u/qt7/usr_data/sub/", shipped = "/u/qt7/def_data/sub/";
  make_library("LIB", "SUB", 11);
  tree.write(shipped + "SUB.B", tree.read("/u/tmp/LIB.B"));
  EXPECT_EQ(call("SUB"), 11);
  make(own, "SUB", 9);
  tree.write(shipped + "SUB.B", tree.read("/u/tmp/LIB.B"));  // by an update
  EXPECT_EQ(call("SUB"), 9);

  tree.write(own + "SUB.B", tree.read("/u/tmp/LIB.B"));
  EXPECT_EQ(call("SUB"), 11);
  const auto built = std::filesystem::last_write_time(tree(own + "SUB.B"));
  std::filesystem::last_write_time(tree(own + "SUB.R"), built + std::chrono::seconds(1));
  EXPECT_EQ(call("SUB"), 9);

  make(own, "TOOLS", 8);
  tree.write(own + "TOOLS.B", tree.read("/u/tmp/LIB.B"));  // which has no program of that name
  EXPECT_EQ(call("TOOLS"), 8);
}

TEST_F(Calls, ALibraryProgramReadsOnlyItsOwnSections) {
  make_library("LIB1", "SUB", 11);
  ASSERT_EQ(OpenLibPriRTL(0, "one", 2, "/u/tmp/LIB1"), 0);
  Co co = command(9201, 1, {"SUB", "ONE", "TWO"});
  ASSERT_EQ(GetSubRTL(co), 0);
  Co first;
  ASSERT_TRUE(ReadCoRTL(first));
  std::string text;
  ASSERT_EQ(ReadTextBufferRTL(first, text), 0);
  EXPECT_EQ(text, "text of SUB \n");
  EXPECT_EQ(ReadTextRTL(-1, true, text), 0);
  EXPECT_EQ(ReadTextRTL(14, true, text), -187) << "labels begin there";
  std::vector<ListItem> labels;
  EXPECT_EQ(ListLabelsRTL(5, labels), 1);
  EXPECT_EQ(BranchRTL("SUB"), 0);
  EXPECT_FALSE(CanWeEditRTL());

  struct Case {
    std::string name;
    int room, result;
    std::string fixed;
  };
  for (const Case& c : {Case{"A$0", 25, 0, "A2"},
                        {"$1$2", 25, 0, "ONETWO"},
                        {"$01", 25, 0, "ONE"},
                        {"$3", 25, -79, "$3"},
                        {"A$", 25, -79, "A$"},
                        {"$1$2", 6, -79, "$1$2"}}) {
    std::string name = c.name;
    EXPECT_EQ(FixSubArg(name, c.room), c.result) << c.name;
    EXPECT_EQ(name, c.fixed);
  }
  SubLevel = 0;
  std::string name = "$9";
  EXPECT_EQ(FixSubArg(name, 25), 0);
}

TEST_F(Calls, DamagedLibrariesAreRefused) {
  make_library("LIB", "SUB", 11);
  const std::string good = tree.read("/u/tmp/LIB.B");
  struct Case {
    const char* what;
    std::size_t offset;
    int32_t value;
    std::size_t keep;
    int result;
  };
  for (const Case& c : {Case{"whole", 12, 1, 9999, 0},
                        {"half a head", 12, 1, 10, -245},
                        {"too many programs", 12, 1000000000, 9999, -246},
                        {"negative count", 12, -1, 9999, -246},
                        {"half a table", 12, 1, 40, -246},
                        {"section behind the end", 36, 0x7fffffff, 9999, -246},
                        {"first version", 0, 1, 9999, -92}}) {
    SCOPED_TRACE(c.what);
    std::string bytes = good;
    std::memcpy(bytes.data() + c.offset, &c.value, sizeof c.value);
    tree.write("/u/tmp/BAD.B", bytes.substr(0, c.keep));
    Library library;
    EXPECT_EQ(OpenLibRTL("bad", "/u/tmp/BAD.B", library), c.result);
  }
  std::string old = good;
  old[0] = 1;
  const int32_t type = 2;
  std::memcpy(old.data() + 8, &type, sizeof type);
  tree.write("/u/tmp/OLD.B", old);
  Library library;
  ASSERT_EQ(OpenLibRTL("old", "/u/tmp/OLD.B", library), 0);
  EXPECT_EQ(library.head.type, 0x20200);
  EXPECT_EQ(OpenLibRTL("none", "/u/tmp/NONE.B", library), -243);
}

// Whatever a damaged library says, reading it stays within its file and comes to an end.
TEST_F(Calls, AnyDamageIsSurvived) {
  make_library("LIB", "SUB", 11);
  const std::string good = tree.read("/u/tmp/LIB.B");
  std::mt19937 random(1);
  for (int round = 0; round < 400; ++round) {
    std::string bytes = good;
    for (int n = random() % 4; n >= 0; --n)
      bytes[random() % bytes.size()] = "\0\1\x7f\xff"[random() % 4];
    if (round % 5 == 0) bytes.resize(random() % bytes.size());
    tree.write("/u/tmp/BAD.B", bytes);
    CloseAllLibsRTL();
    OpenStdLibsRTL();
    Co co = command(9201, 1, {"SUB"});
    if (OpenLibPriRTL(0, "bad", 2, "/u/tmp/BAD") != 0 || GetSubRTL(co) != 0) continue;
    std::string text;
    for (int n = 0; ReadCoRTL(co); ++n) {
      ASSERT_LT(n, 10);
      (void)ReadTextBufferRTL(co, text);
    }
    std::vector<ListItem> labels;
    ListLabelsRTL(100, labels);
    RestoreAllBlocksRTL();
    BranchRTL("SUB");
    IsItFirstCmdInBlock(0);
    ASSERT_EQ(CloseAllRTL(kLeaveLevel), 0);
    SubLevel = 0;
  }
}

TEST_F(Calls, TextProgramsAreCompiledForTheCall) {
  int compiled = 0;
  fakes().BuildRand = [&](std::string_view name, std::string_view text, int32_t, int) {
    ++compiled;
    if (tree.read(std::string(text)) == "bad") return DeleteAllRTL(), -3;
    fill(std::string(name), 13201);
    return CloseAllRTL(kKeepFiles);
  };
  f_MakeDefPart("P");
  const std::string scan = "/u/qt7/part/P/contour/SCAN", tool = "/u/qt7/run_data/toolchange/TOOL";
  tree.write(scan, "text");
  for (int round = 1; round <= 2; ++round) {
    EXPECT_EQ(call("SCAN", 13101), 13201);
    EXPECT_EQ(compiled, round);
    EXPECT_FALSE(tree.exists(scan + ".R"));
    EXPECT_TRUE(tree.exists(scan));
  }
  tree.write(tool, "text");
  compiled = 0;
  for (int round = 0; round < 3; ++round) EXPECT_EQ(call("TOOL", 8101), 13201);
  EXPECT_EQ(compiled, 1);
  EXPECT_TRUE(tree.exists(tool + ".R"));
  tree.write(scan, "bad");
  EXPECT_EQ(call("SCAN", 13101), -3);
  EXPECT_EQ(SubLevel, 0);
  EXPECT_FALSE(tree.exists(scan + ".R"));

  // One that is only stored has nothing to be compiled from again, so its files stay.
  SubLevel = 1;
  LookUp entry;
  ASSERT_EQ(MakeStdAloneRTL(1, 0x30112, "/u/qt7/part/P/contour/", "ALONE", "ALONE", "w+", entry),
            0);
  fill("ALONE", 7);
  ASSERT_EQ(CloseAllRTL(kKeepFiles), 0);
  SubLevel = 0;
  EXPECT_EQ(call("ALONE", 13101), 7);
  EXPECT_EQ(call("ALONE", 13101), 7);
}

TEST_F(Calls, ALearnedSubroutineReplacesAnOldOneOnlyWhenAllowed) {
  make("/u/qt7/usr_data/sub/", "SUB", 9);
  Co start = command(9001, 4);
  start.Label = "SUB";
  int answer = -297;
  fakes().DoFileConfirm = [&](int question, std::string_view name, std::string_view) {
    constexpr int kSubroutineText = 171;
    EXPECT_EQ(question, kSubroutineText);
    EXPECT_EQ(name, "") << "only alignments have one";
    return answer;
  };
  EXPECT_EQ(LearnSubRTL(start, kLearnMode), -297);
  EXPECT_EQ(SubLevel, 0);
  EXPECT_EQ(cv()->LearnMode, kExecuteMode);
  EXPECT_EQ(call("SUB"), 9);
  answer = 0;
  Co file = start;
  file.Label = "SUB.L";
  EXPECT_EQ(LearnSubRTL(file, kLearnMode), -45) << "its text would replace the labels of SUB";
  file.comm_opt_num = 13201;
  f_MakeDefPart("P");
  ASSERT_EQ(LearnSubRTL(file, kLearnMode), 0) << "scans have extensions";
  ASSERT_EQ(CloseAllRTL(kLeaveLevel), 0);
  SubLevel = 0;
  ASSERT_EQ(LearnSubRTL(start, kLearnMode), 0);
  EXPECT_EQ(SubLevel, 1);
  EXPECT_EQ(TotalLines(false), 4);
  EXPECT_EQ(LearnSubRTL(start, kLearnMode), -161) << "it would be emptied while it is written";
  EXPECT_EQ(SubLevel, 1);
  EXPECT_THAT(codes(), ElementsAre());
  ASSERT_EQ(CloseAllRTL(kLeaveLevel), 0);
  SubLevel = 0;
  ASSERT_EQ(LearnSubRTL(start, kExecuteMode), 0);
  EXPECT_THAT(codes(), ElementsAre(9001));
  EXPECT_EQ(BranchRTL("SUB"), 0);
}

}  // namespace
}  // namespace qt7::test
