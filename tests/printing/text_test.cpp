// Definitions of printers, and text on its way through a driver.
#include "tests/printing/driver_at_work.h"

namespace qt7 {
namespace {

using testing::HasSubstr;
using namespace std::string_literals;
using Text = test::DriverAtWork;

constexpr char kDotMatrixFields[] = "dotprint CODES E B T 120 72 60 0";

TEST_F(Text, TheMeasuringProgramIsToldWhatConfigSays) {
  constexpr char kUsual[] = "Model\ndotprintBW 0 69 0\nA 120 72 0\n";
  const struct {
    const char *config, *setup, *log;
  } kCases[] = {
      {"! \"Model\"\r\n\"Model \" vecplot X E B S 1 1 1 1\r\n\"Model\" LaserPrint CODES k c t 150 "
       "75 10 0\r\n",
       "Model\nCODES 1 75 1\nA4 150 75 1\n", ""},
      {"\"Model\" vecplot CODES E C S 1016 1016 60 0 many", "Model\nCODES 2 69 1\nA4 1016 1016 0\n",
       "Model: Unknown Pen Count (many) - Using 2\nModel: Missing HP-GL Version - Using 0\n"},
      {"\"Model\" inkjet CODES E X S 60 60 60 0", "Model\nCODES 0 69 0\nA4 60 60 0\n",
       "Unknown Driver (inkjet) - Using dotprint\nModel: Unknown Color (X) - Using Black & White"},
      {"\"Model\" laserprint CODES E B S 300 300 60", kUsual, "Bad CONFIG line"},
      {"\"Model\" laserprint CODES E B S 300 0 60 0", kUsual, "Bad CONFIG line"},
      {"\"Other\" laserprint CODES E B S 300 300 60 0", kUsual, ""},
  };
  define("", "");
  for (const auto& row : kCases) {
    SCOPED_TRACE(row.config);
    tree.write("/u/qt7/usr_data/printers/CONFIG", row.config);
    EXPECT_THAT(log_of([&] { start("Model"); }), HasSubstr(row.log));
    EXPECT_EQ(tree.read("/u/tmp/P1"), row.setup);
    EXPECT_GE(printer->definition.timeout_s, 30);
  }
}

TEST_F(Text, ShippedDefinitionsKnowAllPapersAndTheColoursOfReports) {
  for (const char* name : {"Dot-matrix black", "Dot-matrix colour", "PCL black", "PCL colour",
                           "HP-GL plotter", "HP-GL/2 plotter"}) {
    SCOPED_TRACE(name);
    EXPECT_THAT(log_of([&] { start(name); }), testing::Not(HasSubstr(name + ": "s)));
    ASSERT_FALSE(PrCmds.empty());
    const bool has_pens = printer->definition.kind == kPenPlotter;
    for (const char* paper : {"A", "A4", "B", "A3"}) {
      ASSERT_TRUE(printer->GetPageSize(paper));
      for (const char* code : {"UN", has_pens ? "PT" : "SZ", has_pens ? "LD" : "SZ"})
        EXPECT_NE(printer->paper_code(code), "") << paper << code;
    }
    for (const char* colour : {"BLACK", "YELLOW", "RED", "GREEN", "BLUE", "VIOLET", "ORANGE"})
      EXPECT_EQ(!named_code(colour).empty(), printer->definition.colour && !has_pens) << colour;
  }
}

TEST_F(Text, APrintFileIsEmptiedOnceAndThenGrows) {
  tree.write(kPaper, "of yesterday");
  start_with(kDotMatrixFields, "?BINARY\n3RED 3 27 114 49\n");
  EXPECT_EQ(print("A\\!3REDB\n"), 0);
  EXPECT_EQ(print("A\\!3REDB\n"), 0);
  EXPECT_EQ(printed(), "A\033r1B\nA\033r1B\n");

  std::filesystem::remove(tree(kPaper));
  EXPECT_EQ(line("again\n"), 0);
  EXPECT_EQ(tree.read(kPaper), "again\n");
}

TEST_F(Text, LinesAndSequencesGoOutWholeAndInOrder) {
  const std::string reset = "\033\0a long sequence of many bytes"s;
  std::string codes =
      "6INITLN 1 >\n5EJECT 3 <E>\n6HASPCL 1 1\n4A4SZ 2 A4\n?BINARY\n2FF 1 12\n5RESET 31";
  for (const char byte : reset) codes += " " + std::to_string(byte);
  start_with("laserprint CODES E B S 100 100 60 0", codes);

  const std::string long_line(497, 'x'), full_line(196, 'y');
  EXPECT_EQ(print(long_line + "\\!4A4SZ" + long_line + "\r\none\\!2FFtwo\0\\!4NONE."s), 0);
  EXPECT_EQ(printed(), reset + "A4>" + long_line + "A4" + long_line + "\r\none<E>two\0."s);
  EXPECT_EQ(line(full_line), 0);
  EXPECT_EQ(printed(), ">" + full_line);

  spool::PrinterSetup setup;
  setup.sub_command = spool::kPaperAndFeeds;
  setup.paper = "A3";
  setup.new_paper = 1;
  EXPECT_EQ(set_up(setup), 0);
  EXPECT_EQ(line(""), 0);
  EXPECT_EQ(printed(), reset + ">");
  EXPECT_NEAR(printer->paper.height, 420 / 25.4, 1e-9);
}

TEST_F(Text, APageIsFedOnlyForARunThatPrints) {
  start_with(kDotMatrixFields, "2FF 1 F\n");
  constexpr bool kStart = false, kEnd = true;
  EXPECT_EQ(page_control(kStart, true), 0);
  EXPECT_EQ(line("\\!3RED"), 0);
  EXPECT_EQ(page_control(kEnd, true), 0);
  EXPECT_EQ(line("a"), 0);
  EXPECT_EQ(printed(), "a");

  EXPECT_EQ(page_control(kStart, true), 0);
  EXPECT_EQ(line("b"), 0);
  EXPECT_EQ(page_control(kEnd, false), 0);
  EXPECT_EQ(printed(), "Fb");

  EXPECT_EQ(page_control(kStart, true), 0);
  EXPECT_EQ(printed(), "");
  EXPECT_EQ(print("c\nd\n"), 0);
  EXPECT_EQ(page_control(kEnd, true), 0);
  EXPECT_EQ(printed(), "Fc\nd\nF");
}

TEST_F(Text, AReportFileBeginsWithNoEmptySheet) {
  start_with(kDotMatrixFields, "2FF 1 F\n");
  const std::string report = "\\!2FFone\n\\!2FFtwo\n";
  EXPECT_EQ(print(report), 0);
  EXPECT_EQ(printed(), "one\nFtwo\n");
  EXPECT_EQ(print(report), 0);
  EXPECT_EQ(printed(), "Fone\nFtwo\n") << "the page had lines";
  EXPECT_EQ(page_control(true, true), 0);
  EXPECT_EQ(print(report), 0);
  EXPECT_EQ(printed(), "Fone\nFtwo\n") << "only the feed at the run's end";
}

TEST_F(Text, SettingUpTouchesNoPrinterThatHasNoPageToFeed) {
  define("laserprint CODES E B S 100 100 60 0", "6HASPCL 1 1\n5RESET 5 RESET\n2FF 1 F\n");
  start("Model", "/dev/full");
  spool::PrinterSetup setup;
  setup.sub_command = spool::kPaperAndFeeds;
  setup.paper = "A3";
  setup.new_paper = 1;
  EXPECT_EQ(set_up(setup), 0);
  for (const bool program_ends : {false, true}) EXPECT_EQ(page_control(program_ends, true), 0);
  EXPECT_EQ(line("a"), 9);
}

TEST_F(Text, FeedsAroundPlotsFollowTheSetUp) {
  const struct {
    char feed;
    int flags;
    bool before, after;
  } kCases[] = {{'T', 0x1 | 0x10 | 0x4 | 0x8, false, true},
                {'S', 0x1 | 0x10 | 0x4, true, false},
                {'S', 0x1 | 0x2 | 0x10, false, true},
                {'T', 0x2 | 0x8, false, false}};
  for (const auto& row : kCases) {
    start_with("dotprint CODES E B "s + row.feed + " 120 72 60 0", "");
    spool::PrinterSetup setup;
    setup.sub_command = spool::kPaperAndFeeds;
    setup.plot_feeds = row.flags;
    EXPECT_EQ(set_up(setup), 0);
    EXPECT_EQ(printer->FFbef, row.before) << row.flags;
    EXPECT_EQ(printer->FFaft, row.after) << row.flags;
  }
}

TEST_F(Text, OneWordReadsTheCodeFileAgain) {
  start_with(kDotMatrixFields, "1X 3 old\n");
  define(kDotMatrixFields, "1X 3 new\n");
  for (const char* text : {"ReadCodeFile\n", "\\!1X", "ReadCodeFile", "\\!1X"})
    EXPECT_EQ(line(text), 0);
  EXPECT_EQ(printed(), "ReadCodeFile\noldnew");
}

TEST_F(Text, AnswersNameTheEndAndFilesGoWhenAsked) {
  start_with(kDotMatrixFields, "");
  PrintData data;
  data.file = job_file;
  data.delete_after = 1;
  const struct {
    int code, status;
    bool file_stays;
  } kCases[] = {{33, 0, true}, {9, 0, false}, {7, 10, false}};
  for (const auto& row : kCases) {
    tree.write(job_file, "text");
    ServerMessage job;
    job.code = row.code;
    job.set(data);
    const ServerMessage answer = jobs->run(job);
    EXPECT_EQ(answer.code, 12);
    EXPECT_EQ(answer.status, row.status);
    EXPECT_EQ(tree.exists(job_file), row.file_stays);
    job.code = spool::kPrint;
    EXPECT_EQ(jobs->run(job).status, row.file_stays ? 0 : 9);
  }
}

TEST_F(Text, JapaneseTextPassesTheFilter) {
  constexpr char kFields[] = "dotprint CODES K B T 120 72 60 0";
  start_with(kFields, "6FILTER 14 sed s/a/KANJI/\n6FSPACE 1 _\n");
  job_file = "/temp/x; echo $(id) 'y";
  EXPECT_EQ(print("a file\n"), 0);
  EXPECT_EQ(line("a line\n"), 0);
  EXPECT_EQ(printed(), "_KANJI file\n_KANJI line\n");
  EXPECT_FALSE(tree.exists("/u/tmp/jis1"));

  start_with(kFields, "6FILTER 5 false\n");
  EXPECT_EQ(print("a file\n"), 9);
  EXPECT_EQ(line("a line\n"), 9);
  EXPECT_EQ(printed(), "");
}

}  // namespace
}  // namespace qt7
