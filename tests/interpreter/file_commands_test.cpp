#include "qt7/interpreter/commands/file_commands.h"

#include "tests/interpreter/running_program.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class FileCommands : public RunningProgram {
 protected:
  FileCommands() {
    fakes().SendToPrinter = [this](int request, std::string_view text) {
      if (refuse_prints) return -113;
      printed.push_back(request == 10 ? tree.read(std::string(text)) : std::string(text));
      return 0;
    };
    fakes().DoFileConfirm = [this](int question, std::string_view, std::string_view) {
      questions.push_back(question);
      return answer;
    };
  }
  std::string info(const std::string& file) { return tree.read("/u/qt7/part/P/info/" + file); }
  bool has_info(const std::string& file) { return tree.exists("/u/qt7/part/P/info/" + file); }

  std::vector<std::string> printed;
  std::vector<int> questions;
  int answer = 0;
  bool refuse_prints = false;
};

TEST_F(FileCommands, WriteAppendReadAndClose) {
  ASSERT_EQ(run("FILE/OPEN; F, WRITE, DATA.TXT"), 0);
  ASSERT_EQ(run("FILE/CONFIGURE; 0,,,,,F"), 0);
  ASSERT_EQ(run("FILE/WRITE; F, \"1 one\\n\""), 0);
  ASSERT_EQ(run("FILE/OPEN; F, APPEND, DATA.TXT"), 0);  // closes it first
  ASSERT_EQ(run("FILE/CONFIGURE; 0,,,,,F"), 0);
  ASSERT_EQ(run("FILE/WRITE; F, \"2 two\\n\""), 0);
  ASSERT_EQ(run("FILE/CLOSE; F"), 0);
  EXPECT_EQ(info("DATA.TXT"), "1 one\n2 two\n");

  ASSERT_EQ(run("FILE/OPEN; F, READ, DATA.TXT"), 0);
  EXPECT_EQ(run("FILE/WRITE; F, \"x\""), -169);
  EXPECT_EQ(run("FILE/READ; F, \"%d %s\", N, S"), 0);
  EXPECT_EQ(run("FILE/READ; F, \"%d %s\", N, S"), 0);
  EXPECT_EQ(value_of("N") + text_of("S"), "2two");
  EXPECT_EQ(run("FILE/READ; F, \"%d %s\", N, S"), -23);
  EXPECT_EQ(co.ar[0].ArgError, -23);
  EXPECT_EQ(run("FILE/CLOSE; F"), 0);
  EXPECT_EQ(run("FILE/CLOSE; F"), 0);
  EXPECT_EQ(run("FILE/CLOSE; " + files().FD[kPrinter].FileDesc.str()), -238);
  EXPECT_EQ(run("FILE/READ; F, \"%d\", N"), -160);
  EXPECT_EQ(run("FILE/OPEN; F, READ, NOTHERE"), -90);
}

TEST_F(FileCommands, ALineThatIsTooLongIsPassedOverWhole) {
  tree.write("/u/qt7/part/P/info/LONG", "7\n1 " + std::string(190, '.') +
                                            " 23456789 one\n2 two\n3 " + std::string(196, '.') +
                                            "\n4 four\n");
  ASSERT_EQ(run("FILE/OPEN; F, READ, LONG"), 0);
  ASSERT_EQ(run("FILE/READ; F, \"%d\", N"), 0);
  EXPECT_NE(run("FILE/READ; F, \"%d %s %d\", M, S, N"), 0);
  EXPECT_EQ(value_of("N"), "7") << "half a number";
  for (const char* line : {"2two", "", "4four"}) {
    EXPECT_EQ(run("FILE/READ; F, \"%d %s\", N, S"), 0);
    if (*line) {
      EXPECT_EQ(value_of("N") + text_of("S"), line);
    }
  }
}

TEST_F(FileCommands, TenDevicesWithNamesThatFit) {
  for (int i = 0; i < 10; ++i) {
    const std::string n = std::to_string(i);
    ASSERT_EQ(run("FILE/OPEN; DEV" + n + ", WRITE, FILE" + n), 0);
  }
  EXPECT_EQ(run("FILE/OPEN; DEVX, WRITE, FILEX"), -162);
  ASSERT_EQ(run("FILE/CLOSE; DEV4"), 0);
  EXPECT_EQ(run("FILE/OPEN; TWENTYFOURLETTERSOFNAME_, WRITE, FILEX"), -170);
  EXPECT_EQ(run("FILE/OPEN; DEVX, WRITE, FILEX"), 0);
}

TEST_F(FileCommands, LayoutGivenBeforeOpeningIsKept) {
  ASSERT_EQ(run("FILE/CONFIGURE; 33,2,,,,LATER"), 0);
  ASSERT_EQ(run("FILE/OPEN; LATER, WRITE, FILE"), 0);
  const Device& device = files().FD[FindFD("LATER")];
  EXPECT_EQ(device.PageLength, 33);
  ASSERT_EQ(run("FILE/CONFIGURE; 44,,,,,LATER"), 0);
  EXPECT_EQ(device.PageLength, 44);
  EXPECT_EQ(device.BlankPerFeature, 2);
  ASSERT_EQ(run("FILE/CLOSE; LATER"), 0);
  ASSERT_EQ(run("FILE/OPEN; LATER, WRITE, FILE"), 0);
  EXPECT_NE(device.PageLength, 44);
}

TEST_F(FileCommands, PrintingGoesOnWhereItEndedAndLosesNothing) {
  ASSERT_EQ(run("FILE/OPEN; F, WRITE, REPORT"), 0);
  ASSERT_EQ(run("FILE/CONFIGURE; 0,,,,,F"), 0);
  ASSERT_EQ(run("FILE/WRITE; F, \"first\\n\""), 0);
  ASSERT_EQ(run("FILE/PRINT; REPORT"), 0);
  ASSERT_EQ(run("FILE/WRITE; F, \"second\\n\""), 0);
  refuse_prints = true;
  EXPECT_EQ(run("FILE/PRINT; REPORT"), -113);
  refuse_prints = false;
  ASSERT_EQ(run("FILE/PRINT; REPORT"), 0);
  ASSERT_EQ(run("FILE/PRINT; REPORT"), 0);  // nothing new
  EXPECT_THAT(printed, ElementsAre("first\n", "second\n"));
  EXPECT_EQ(run("FILE/PRINT; NOTHERE"), -90);

  // The next file may keep the page, but it is printed from its beginning.
  ASSERT_EQ(run("FILE/CLOSE; F"), 0);
  ASSERT_EQ(run("FILE/CONFIGURE; 0,,,,,F,NO"), 0);
  ASSERT_EQ(run("FILE/OPEN; F, WRITE, REPORT"), 0);
  ASSERT_EQ(run("FILE/WRITE; F, \"longer than before\\n\""), 0);
  ASSERT_EQ(run("FILE/PRINT; REPORT"), 0);
  EXPECT_EQ(printed.back(), "longer than before\n");
}

TEST_F(FileCommands, CopyToFilesAndDevices) {
  tree.write("/u/qt7/part/P/info/SOURCE", "body\n");
  ASSERT_EQ(run("FILE/COPY; SOURCE, TARGET"), 0);
  EXPECT_EQ(info("TARGET"), info("SOURCE"));
  ASSERT_EQ(run("FILE/OPEN; F, WRITE, REPORT"), 0);
  ASSERT_EQ(run("FILE/CONFIGURE; 0,,,,,F"), 0);
  ASSERT_EQ(run("FILE/WRITE; F, \"a\\n\""), 0);
  ASSERT_EQ(run("FILE/COPY; SOURCE, F"), 0);
  ASSERT_EQ(run("FILE/OPEN; G, WRITE, EMPTY"), 0);
  ASSERT_EQ(run("FILE/COPY; SOURCE, G"), 0);
  EXPECT_EQ(info("EMPTY"), "body\n");
  ASSERT_EQ(run("FILE/WRITE; F, \"z\\n\""), 0);
  EXPECT_EQ(run("FILE/COPY; REPORT, F"), -161);
  EXPECT_EQ(run("FILE/OPEN; H, WRITE, REPORT"), -161);
  ASSERT_EQ(run("FILE/CLOSE; F"), 0);
  EXPECT_EQ(info("REPORT"), "a\nbody\nz\n");
  EXPECT_EQ(run("FILE/COPY; NOTHERE, TARGET"), -90);
}

TEST_F(FileCommands, NothingIsLostWhileLearningWithoutAQuestion) {
  tree.write("/u/qt7/part/P/info/OLD", "old");
  tree.write("/u/tmp/SCRATCH", "old");
  ASSERT_EQ(run("FILE/OPEN; F, WRITE, REPORT"), 0);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(run("FILE/DELETE; REPORT"), -161);
  EXPECT_EQ(run("FILE/DELETE; \"/u/tmp/SCRATCH\""), 0);
  EXPECT_THAT(questions, IsEmpty());
  answer = -297;
  EXPECT_EQ(run("FILE/DELETE; OLD"), -297);
  EXPECT_EQ(run("FILE/DELETE; \"/u/tmp/../qt7/part/P/info/OLD\""), -297);
  EXPECT_EQ(run("FILE/OPEN; G, WRITE, OLD"), -297);
  EXPECT_EQ(run("FILE/COPY; OLD, OLD"), -297);
  EXPECT_THAT(questions, ElementsAre(104, 104, 100, 100));
  EXPECT_EQ(info("OLD"), "old");
  EXPECT_FALSE(tree.exists("/u/tmp/SCRATCH"));

  cv()->LearnMode = kExecuteMode;
  EXPECT_EQ(run("FILE/DELETE; OLD"), 0);
  EXPECT_FALSE(has_info("OLD"));
  EXPECT_EQ(run("FILE/DELETE; OLD, NO"), 0);
  EXPECT_EQ(run("FILE/DELETE; OLD, YES"), -99);
  EXPECT_EQ(run("FILE/DELETE; REPORT"), 0);  // closes the device
  EXPECT_EQ(FindFD("F"), -160);
}

TEST_F(FileCommands, SummaryCountsAnewWhenWanted) {
  UpdateRsvLONG(kRsvStatus, 0, 5);
  UpdateRsvLONG(kRsvStatus, 1, 4);
  ASSERT_EQ(run("FILE/SUMMARY; YES, " + files().FD[kTextArea].FileDesc.str()), 0);
  EXPECT_THAT(screen, HasSubstr(" P\n\n"));
  EXPECT_THAT(screen, HasSubstr("      5  "));
  EXPECT_THAT(screen, HasSubstr("      4  "));
  EXPECT_EQ(GetRsvLONG(kRsvStatus, 0), 0);
}

TEST_F(FileCommands, NewNames) {
  ASSERT_EQ(run("V = FILE/NAME; PART, SEQUENCE"), 0);
  ASSERT_EQ(run("V = FILE/NAME; PART, SEQUENCE"), 0);
  EXPECT_EQ(text_of("V"), "PART00002");
  EXPECT_EQ(run("V = FILE/NAME; TWELVELETTER, SEQUENCE"), -170);
  ASSERT_EQ(run("V = FILE/NAME; T, UNIQUE"), 0);
  EXPECT_THAT(text_of("V"), testing::MatchesRegex("T[0-9]{12}"));
  EXPECT_EQ(run("V = FILE/NAME; TT, UNIQUE"), -26);
}

TEST_F(FileCommands, PartDirectoryOfTheFiles) {
  std::filesystem::create_directories(tree("/u/tmp/files"));
  ASSERT_EQ(run("FILE/PATHS; \"/u/tmp/files\""), 0);
  ASSERT_EQ(run("FILE/OPEN; F, WRITE, THERE"), 0);
  EXPECT_TRUE(tree.exists("/u/tmp/files/THERE"));
  ASSERT_EQ(run("FILE/PATHS;"), 0);
  ASSERT_EQ(run("FILE/OPEN; F, WRITE, HERE"), 0);
  EXPECT_TRUE(has_info("HERE"));
}

TEST_F(FileCommands, PrinterRedirectedIntoAFile) {
  const std::string printer = files().FD[kPrinter].FileDesc.str();
  ASSERT_EQ(OpenPrinter("SPOOL", "SPOOL", "w+"), 0);
  const int spool = files().FD[kPrinter].spool;
  files().FD[spool].PageLength = 0;
  ASSERT_EQ(run("FILE/WRITE; " + printer + ", \"to the file\\n\""), 0);
  EXPECT_TRUE(ClosePrinter());
  EXPECT_FALSE(ClosePrinter());
  EXPECT_EQ(info("SPOOL"), "to the file\n");
  EXPECT_THAT(printed, IsEmpty());
}

}  // namespace
}  // namespace qt7::test
