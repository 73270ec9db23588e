// A full disk, a killed program or a cut file loses nothing unnoticed.
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/program_types.h"
#include "tests/interpreter/requests.h"
#include "tests/support/full_disk.h"

static int folders_synced = 0;

// Takes the place of the library's function: nothing else shows that a folder was synced.
extern "C" int fsync(int file) {
  struct stat status;
  if (fstat(file, &status) == 0 && S_ISDIR(status.st_mode)) ++folders_synced;
  return static_cast<int>(syscall(SYS_fsync, file));
}

namespace qt7::test {
namespace {

class LostWork : public Requests {
 protected:
  std::string path_of(const char* name, int kind) {
    std::string path;
    EXPECT_EQ(f_MakeName(name, kind, path), 0);
    std::filesystem::create_directories(std::filesystem::path(tree(path)).parent_path());
    return path;
  }
  // The stored form of the subroutine SUB, whose text is there.
  int build_subroutine() {
    LookUp entry;
    EXPECT_EQ(MakeStdAloneRTL(++SubLevel, kSubroutineType, "", subroutine, "SUB", "w+", entry), 0);
    const int result = BuildRand("SUB", subroutine, kSubroutineType, false);
    SetPathNamesRTL(--SubLevel);
    return result;
  }
  const std::string subroutine = path_of("SUB", kSubroutineType & 0xff);
};

TEST_F(LostWork, AFailedWriteIsNoFaultyLine) {
  // The long record doesn't fit any more; that of a faulty line would, and so would the text.
  std::string text;
  for (int i = 0; i < 30; ++i) text += "!" + std::string(10, 'x') + "\n";
  text += "L = FILE/WRITE; SCREEN, \"a\", 1, 2, 3, 4, 5, 6, 7, 8, 9\nA = 1\n";
  tree.write(kText, text);
  start(kExecuteMode);
  {
    const FullDisk full(kFirstCommand + 30 * 124 + 300);
    EXPECT_LT(GuiInter(PREPROCLLF), 0);
  }
  EXPECT_EQ(tree.read(kText), text);
  EXPECT_EQ(execute(), kErrRead);
}

TEST_F(LostWork, ASubroutineThatIsNotWholeFails) {
  tree.write(subroutine, "SUB = SUBROUTINE/START;\nA = 1\nSUBROUTINE/END;\n");
  ASSERT_EQ(compile("EXEC/SUBROUTINE; SUB\n"), 0);
  ASSERT_EQ(build_subroutine(), 0);
  EXPECT_EQ(execute(), 0);

  const std::string whole = tree.read(subroutine + ".R");
  std::size_t end = kFirstCommand;
  for (int records = 0; records < 2; ++records) end += 4 + value_at<int32_t>(&whole[end]);
  tree.write(subroutine + ".R", whole.substr(0, end));
  EXPECT_EQ(execute(), kErrNoEnd);
}

TEST_F(LostWork, AnArgumentThatIsChangedInASubroutineStaysChanged) {
  tree.write(subroutine,
             "SUB = SUBROUTINE/START;\nP = DEFINE/POINT; $1, NOSUCH, 0\n"
             "FILE/WRITE; SCREEN, \"%g %g \", P.X, P.Y\nSUBROUTINE/END;\n");
  ASSERT_EQ(compile("LOOP/START; 2\nEXEC/SUBROUTINE; SUB, 4\nLOOP/END;\n"), 0);
  ASSERT_EQ(build_subroutine(), 0);
  EXPECT_LT(execute(), 0);
  gm->co.ar[1] = {};
  gm->co.ar[1].arg = "5";
  EXPECT_EQ(GuiInter(EXECONEDCC), 0);
  EXPECT_EQ(screen, "4 5 4 5 ");
  EXPECT_THAT(tree.read(subroutine), testing::ContainsRegex("POINT; .1, 5, 0"));
}

TEST_F(LostWork, ABuildThatWasKilledLeavesAMarkedSet) {
  std::string text = "SUB = SUBROUTINE/START;\n";
  for (int i = 0; i < 100; ++i) text += "A = 1\n";
  tree.write(subroutine, text + "SUBROUTINE/END;\n");
  ASSERT_EQ(compile("EXEC/SUBROUTINE; SUB\n"), 0);
  if (fork() == 0) {
    const FullDisk full(8000);
    std::signal(SIGXFSZ, [](int) { _exit(0); });
    _exit(build_subroutine());
  }
  wait(nullptr);
  EXPECT_TRUE(is_half_built(subroutine + ".R"));
  EXPECT_EQ(execute(), kErrRead);
}

TEST_F(LostWork, OutputIsCheckedWithoutAnEndCommandToo) {
  std::filesystem::create_symlink("/dev/full", tree("/u/qt7/part/P/info/OUT"));
  ASSERT_EQ(compile("FILE/OPEN; F, APPEND, OUT\nFILE/CONFIGURE; 0,,,,,F\nFILE/WRITE; F, \"a\"\n"),
            0);
  EXPECT_EQ(execute(), kErrWrite);
}

TEST_F(LostWork, FeatureFilesSurvive) {
  const std::string path = path_of("F", kFeatureFile);
  ASSERT_EQ(compile("A = DEFINE/POINT; 1, 2, 3\nB = DEFINE/POINT; 4, 5, 6\nFEATURE/SAVE; F\n"), 0);
  ASSERT_EQ(execute(), 0);
  const std::string before = tree.read(path);
  for (const char* save : {"FEATURE/SAVE; F, WRITE, POINT, *", "FEATURE/SAVE; F, WRITE, ALL, *"}) {
    const FullDisk full(500);
    EXPECT_EQ(line(7, save), kErrWrite) << save;
    EXPECT_EQ(tree.read(path), before) << save;
  }

  tree.write(path, before.substr(0, 500));  // killed in its second record
  ASSERT_EQ(line(7, "FEATURE/SAVE; F, APPEND, POINT, A"), 0);
  EXPECT_EQ(line(7, "FEATURE/MERGE; F"), 0);
}

TEST_F(LostWork, CollectedHitsReplaceTheOldOnesAtTheirEnd) {
  const std::string path = path_of("HITS", kSetPointFile);
  tree.write(path, "the old hits");
  ASSERT_EQ(compile(""), 0);
  ASSERT_EQ(line(7, "BUFFER/START; HITS"), 0);
  EXPECT_EQ(tree.read(path), "the old hits");
  ASSERT_EQ(line(7, "BUFFER/END;"), 0);
  EXPECT_NE(tree.read(path), "the old hits");

  tree.write(path, "the old hits");
  ASSERT_EQ(compile("BUFFER/START; HITS\nENDOF/PROGRAM;\n"), 0);
  ASSERT_EQ(execute(), 0);
  EXPECT_NE(tree.read(path), "the old hits");
}

TEST_F(LostWork, TipsAndAlignments) {
  start(kExecuteMode);
  const std::string tips = path_of("TIPS", kTipFile);
  for (const char* name : {"A", "B"}) ASSERT_EQ(tip_write("TIPS", name), 0);
  tree.write(tips, tree.read(tips).substr(0, 12 + sizeof(TipRecord) + 100));
  EXPECT_EQ(tip_recall("TIPS"), kErrRead);

  const std::string alignments = path_of("FILE", kPartAlignmentFile);
  AlignRec alignment = cv()->part_alignment;
  ASSERT_EQ(align_write("FILE", "A", 0, kPartAlignmentFile, alignment), 0);
  const std::string before = tree.read(alignments);
  const FullDisk full(before.size() + 20);
  EXPECT_EQ(align_write("FILE", "B", 0, kPartAlignmentFile, alignment), kErrWrite);
  EXPECT_EQ(tree.read(alignments), before);
}

TEST_F(LostWork, SavingSyncsTheFolderAndClearsAwayWhatOnlyKilledWritersHaveLeft) {
  tree.write("/u/tmp/.new-killed", "half");
  SafeFile at_work;
  ASSERT_EQ(at_work.open("/u/tmp/A"), 0);
  folders_synced = 0;
  ASSERT_EQ(replace_file("/u/tmp/B", "b"), 0);
  EXPECT_EQ(folders_synced, 1);
  EXPECT_FALSE(tree.exists("/u/tmp/.new-killed"));
  EXPECT_EQ(at_work.commit(), 0);
}

TEST_F(LostWork, PlacesOfDeletedFeaturesAreUsedAgain) {
  ASSERT_EQ(compile("KEPT = DEFINE/POINT; 7, 0, 0\nLOOP/START; 20\nP[] = DEFINE/POINT; 1, 0, 0\n"
                    "Q = DEFINE/POINT; 2, 0, 0\nFILE/WRITE; SCREEN, \"%g\", KEPT.X+P[].X\n"
                    "FEATURE/DELETE; POINT, P*, POINT, Q\nLOOP/END;\n"),
            0);
  ASSERT_EQ(execute(), 0);
  EXPECT_EQ(screen, std::string(20, '8'));
  EXPECT_EQ(tree.read(working_features_path()).size(), sizeof(FileHead) + 3 * sizeof(FeatureRec));
}

}  // namespace
}  // namespace qt7::test
