// Definitions of printers, and where what is printed ends up.
#include <gmock/gmock.h>

#include "qt7/foundation/text/printer_escapes.h"
#include "qt7/link/server/attach.h"
#include "qt7/plot/printers/printer_table.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/plot/report/print_state.h"
#include "qt7/plot/report/printer_commands.h"
#include "qt7/plot/report/report_commands.h"
#include "qt7/store/roles/output.h"
#include "tests/interpreter/running_program.h"

namespace qt7 {
namespace {

constexpr char kUserPrinters[] = "/u/qt7/usr_data/printers/";

TEST(PrinterFilesTest, EscapesBecomeTheCodesOfThePrinter) {
  test::PrivateTree tree;
  tree.write(std::string(kUserPrinters) + "MODEL",
             "! a comment\n2FF   1   x\n3TWO 3 a b\n3GAP 2   \n?BINARY\n3RED 2 27 52\n4NONE 0 1\n"
             "10TOO_LONG_ 1 1\n5SHORT 3 1\n7A4LSTUN 2 25 50\n4A4UN 2 25 50\n");
  ASSERT_TRUE(ReadCodeFile("TEST", "MODEL"));
  EXPECT_EQ(PrCmds.size(), 6u);
  EXPECT_EQ(named_code("FF"), "x");
  EXPECT_EQ(named_code("GAP"), "  ");
  constexpr char kText[] = "1\\!2FF2\\!3TWO3\\!3RED4\\!4GONE5\\!x\\";
  EXPECT_EQ(MapCodes(kText, "<page>"),
            "1<page>2a b3\x1b\x34"
            "45\\!x\\");
  EXPECT_EQ(without_escapes(kText), "12345\\!x\\");
  tree.write(std::string(kUserPrinters) + "PAPER", "A4 MM 210 297\r\nSTAMP IN 0.5 2");
  PaperSize size;
  EXPECT_FALSE(find_paper("TEST", "STAMP", size));
  EXPECT_DOUBLE_EQ(size.width, 8.5);
  EXPECT_TRUE(find_paper("TEST", "A4", size));
  EXPECT_DOUBLE_EQ(size.unprintable_width, 0.25);
  EXPECT_DOUBLE_EQ(size.unprintable_height, 0.5);
  EXPECT_FALSE(ReadCodeFile("TEST", "../printers/MODEL"));
  EXPECT_TRUE(PrCmds.empty());
}

class PrintingTest : public test::RunningProgram {
 protected:
  PrintingTest() {
    register_report_handlers();
    register_printer_handlers();
    ResetPrinterRedirection();
    use_print_service([this](const char*, int32_t code, std::string_view text, int device) {
      sent += std::to_string(device) + ":" + std::to_string(code) + ":" + std::string(text) + " ";
      return 0;
    });
  }
  int print(std::string_view text) { return the_output().SendToPrinter(kPrintText, text); }
  std::string sent;
};

TEST_F(PrintingTest, ProgramsChooseAPrinterOrAFile) {
  EXPECT_EQ(print("a"), 0);
  ASSERT_EQ(run("PRINTER/REDIRECT; P2"), 0);
  EXPECT_EQ(print("b"), 0);
  EXPECT_EQ(sent, "3:33:a 8:33:b ");

  ASSERT_EQ(run("PRINTER/REDIRECT; LIST, WRITE"), 0);
  tree.write("/u/tmp/scratch", "from a file\n");
  EXPECT_EQ(print("first\n"), 0);
  EXPECT_EQ(the_output().SendToPrinter(kPrintAndRemoveFile, "/u/tmp/scratch"), 0);
  EXPECT_EQ(the_output().SendToPrinter(kPrintFile, "/u/tmp/scratch"), -90);
  constexpr char kList[] = "/u/qt7/part/P/info/LIST";
  EXPECT_EQ(tree.read(kList), "first\nfrom a file\n");
  ASSERT_EQ(run("PRINTER/REDIRECT; LIST, APPEND"), 0);
  EXPECT_EQ(print("last\n"), 0);
  EXPECT_EQ(tree.read(kList), "first\nfrom a file\nlast\n");
  EXPECT_EQ(files().FD[files().LastWriteFD].FileDesc, "LIST");
  EXPECT_NE(run("PRINTER/REDIRECT; NO/SUCH/FILE, WRITE"), 0);

  ASSERT_EQ(run("PRINTER/REDIRECT; P1"), 0);
  EXPECT_EQ(files().LastWriteFD, kPrinter);
  EXPECT_EQ(print("c"), 0);
  EXPECT_EQ(sent, "3:33:a 8:33:b 6:33:c ");
}

TEST_F(PrintingTest, AnUnreachableServerIsAnError) {
  use_print_service(send_to_server);
  EXPECT_EQ(print("lost"), -113);
  EXPECT_EQ(attachment().sent.code, 33);
  CurrPrRedirect = 8;
  EXPECT_EQ(print("lost"), -113);
  EXPECT_EQ(attachment().sent.code, 63);
  EXPECT_EQ(the_output().SendToPrinter(kPrintAndRemoveFile, "/temp/s1"), -113);
  EXPECT_EQ(attachment().sent.code, 59);
  EXPECT_EQ(attachment().sent.get<PrintData>().device, 8);
  EXPECT_EQ(the_output().SendToPrinter(kPrintFile, "/" + std::string(80, 'x')), -230);
}

TEST_F(PrintingTest, DriversTellWhatTheirPrintersAre) {
  tree.write("/u/tmp/P2", "Desk plotter\nPLOT 1 69 1\nA3 300 600 0\n");
  tree.write("/u/tmp/P3", "Half\nPLOT 1 69\n");
  tree.write(std::string(kUserPrinters) + "PLOT", "?BINARY\n4A4UN 2 10 20\n");
  tree.write(std::string(kUserPrinters) + "SCREEN", "14 100 90\n14 100 90 0\n14 111 99 1.5\n");
  testing::internal::CaptureStdout();
  InitPrinterSettings();
  EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr("Bad SCREEN line"));
  EXPECT_THAT(HavePrinter, testing::ElementsAre(false, true, false));
  EXPECT_EQ(PrIn[2].description, "? Unknown Printer ?");
  double width, height;
  GetPageSizePX(9, width, height);
  EXPECT_NEAR(width, (297 / 25.4 - 0.55) * 300, 1e-9);
  EXPECT_NEAR(height, (420 / 25.4 - 1.05) * 600, 1e-9);

  EXPECT_EQ(run("PRINT/SETUP; P1, A3"), 0);  // nothing is known of it
  EXPECT_EQ(run("PRINT/SETUP; P2, A4, YES, SINGLE"), -113);
  const auto request = attachment().sent.get<spool::PrinterSetup>();
  EXPECT_EQ(request.paper, "A4");
  EXPECT_EQ(request.new_paper, 1);
  EXPECT_EQ(request.plot_feeds, 0x1 | 0x2 | 0x4 | 0x20);
  EXPECT_EQ(PrIn[1].paper, "A3");  // it still has that
  EXPECT_EQ(run("PRINT/SETUP; P2, LETTER, NO"), -113);
  const auto without_paper = attachment().sent.get<spool::PrinterSetup>();
  EXPECT_EQ(without_paper.new_paper, 0);
  EXPECT_EQ(without_paper.plot_feeds, 0x1);
  EXPECT_EQ(PrIn[1].paper, "A3");
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(run("PRINT/SETUP; P2, LETTER"), kErrNoSuchSwitch);
}

TEST_F(PrintingTest, APenPlotterTakesNoReports) {
  tree.write("/u/tmp/P3", "Pens\nPLOT 2 69 1\nA3 1016 1016 0\n");
  InitPrinterSettings();
  EXPECT_EQ(run("PRINTER/REDIRECT; P3"), kErrBadRequest);
  EXPECT_EQ(CurrPrRedirect, kUsualPrinter);
}

}  // namespace
}  // namespace qt7
