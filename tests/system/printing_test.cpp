// What a part program prints reaches the drivers through the message server. This process plays the
// measuring program and the drivers.
#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/plot/printers/printer_table.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/plot/report/print_state.h"
#include "tests/system/running_system.h"

namespace qt7 {
namespace {

class Printing : public test::RunningSystem {
 protected:
  Printing() {
    start_server();
    use_status_segment(nullptr);
    reset_events();
    EXPECT_EQ(attachment().server.open(), 0);
    MessageState(true);
  }
  ~Printing() override {
    reset_events();
    CurrPrRedirect = kUsualPrinter;
    attachment() = {};
  }
};

TEST_F(Printing, EveryRequestWaitsForItsAnswer) {
  constexpr int kSecondPrinter = 8;
  tree.write("/u/tmp/report", "text\n");
  for (const int device : {+kUsualPrinter, kSecondPrinter}) {
    CurrPrRedirect = device;
    EXPECT_EQ(SendToPrinter("TEST", kPrintText, "a line\n"), kErrNoReceiver) << "no driver";
  }
  send(request(11));
  for (const int device : {+kUsualPrinter, kSecondPrinter}) {
    CurrPrRedirect = device;
    EXPECT_EQ(SendToPrinter("TEST", kPrintText, "a line\n"), 0);
    EXPECT_EQ(SendToPrinter("TEST", kPrintFile, "/u/tmp/report"), 0);
  }
  EXPECT_EQ(send_printer_setup("TEST", {}), 0);
  EXPECT_EQ(SendToPlotter("TEST", spool::kPlotOnDevice, "/u/tmp/report", kSecondPrinter), 0);
  EXPECT_TRUE(tree.exists("/u/tmp/report")) << "a plot file is kept";
  EXPECT_EQ(SendToPrinter("TEST", kPrintAndRemoveFile, "/u/tmp/report"), 0);
  EXPECT_FALSE(tree.exists("/u/tmp/report"));
}

TEST_F(Printing, WhatARunPrintsWithoutAPrinterIsToldOnce) {
  send(request(kPrinterNames));  // all empty, so the server drops what comes
  EXPECT_EQ(SendToPrinter("TEST", kPrintText, "learned\n"), 0);
  EXPECT_FALSE(take_lost_prints()) << "only reports of a run are missed";
  cv()->LearnMode = kExecuteMode;
  for (int line = 0; line < 2; ++line) EXPECT_EQ(SendToPrinter("TEST", kPrintText, "report\n"), 0);
  EXPECT_TRUE(take_lost_prints());
  EXPECT_FALSE(take_lost_prints());
  tree.write("/u/tmp/P2", "of a driver");
  EXPECT_EQ(SendToPrinter("TEST", kPrintText, "report\n"), 0);
  EXPECT_FALSE(take_lost_prints());
}

TEST_F(Printing, APenPlotterAloneGetsNoText) {
  constexpr int kThird = 2;
  send(request(spool::kPenPlotterUp));
  ASSERT_EQ(WritePrinterSetupData({.kind = kPenPlotter}, kThird), 0);
  ReadPrinterSetupData(PrIn[kThird], kThird);
  cv()->LearnMode = kExecuteMode;
  tree.write("/u/tmp/report", "text\n");
  EXPECT_EQ(SendToPrinter("TEST", kPrintText, "G1 bore 25\n"), 0);
  EXPECT_EQ(SendToPrinter("TEST", kPrintFile, "/u/tmp/report"), 0);
  EXPECT_TRUE(take_lost_prints());
  EXPECT_EQ(SendToPlotter("TEST", spool::kPlotOnDevice, "/u/tmp/report", 10), 0);
  EXPECT_EQ(next(spool::kPlotOnDevice).code, spool::kPlotOnDevice) << "the plot comes first";
  HavePrinter = {};
}

}  // namespace
}  // namespace qt7
