// What passes between those who print, the spooler, the printers' drivers and the window that asks
// the operator about them.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/ipc/messages/server_message.h"

namespace qt7::spool {

enum Code : int32_t {
  kPlot = 5,
  kPrint = 9,
  // To the printer that an output device stands for; the last two delete the file.
  kPlotOnDevice = 56,
  kPrintOnDevice = 57,
  kPlotOnDeviceAndDelete = 58,
  kPrintOnDeviceAndDelete = 59,
  kSetupPrinter = 60,
  kSetupAnswer = 61,
  // And two more each: a line for printer 0, 1 or 2. When that one has no driver another prints it,
  // or, with the second kind, an empty line.
  kLineTo = 62,
  kLineOrBlankTo = 65,
  // From the drivers
  kPlotEnded = 6,
  kPlotterUp = 7,
  kPlotterDown = 8,
  kPrinterUp = 11,
  kPrintEnded = 12,
  kPrinterDown = 13,
  kPenPlotterUp = 76,
  kPenPlotterDown = 77,
};

enum JobStatus : int32_t { kPrinted = 0, kPrinterFailed = 9, kPlotFailed = 10 };

// By printer number.
struct Role {
  const char* name;  // of its entry in the port table
  Code up, job_ended, down;
  int32_t question_tag;
};
inline constexpr Role kRoles[] = {
    {"PRINTER", kPrinterUp, kPrintEnded, kPrinterDown, 0},
    {"PLOTTER", kPlotterUp, kPlotEnded, kPlotterDown, 1},
    {"PENPLOTTER", kPenPlotterUp, kPlotEnded, kPenPlotterDown, -2},
};
// The tags of the questions at the end of the system.
inline constexpr int32_t kStatisticsQuestion = 2, kQueuesQuestion = 3;
// And, with the printer's number added, of the notice that what waited for it is lost. One more is
// any printer, after a power cut.
inline constexpr int32_t kLostJobsNotice = 10;

struct PrinterQuestion {  // of kAskOperator
  FixedText<80> text;
  int32_t damaged_line = 0;  // as in PrintData, and then its file
  int32_t unused = 0;
  FixedText<100> file;
};

struct PrinterNames {  // of kPrinterNames
  FixedText<40> name[3];
};

struct SpoolerState {  // of the answer to kCountPrinters
  int32_t queues_at_work = 0;
  int32_t error_window = 0;  // its process id, once it has registered
};

enum SetupCommand : int32_t { kPageControl = 0, kPaperAndFeeds = 1 };
// The bits of plot_feeds for the feed before or after a plot.
struct FeedBits {
  int32_t given, always, single_sheets;
};
inline constexpr FeedBits kFeedBefore = {0x1, 0x2, 0x10}, kFeedAfter = {0x4, 0x8, 0x20};

struct PrinterSetup {  // of kSetupPrinter and its answer
  int32_t sub_command = kPageControl;
  int32_t printer = 0;
  int32_t program_ends = 0, page_feed = 0;  // of a run
  int32_t unused1 = 0;
  int32_t plot_feeds = 0;
  int32_t unused2[16] = {};
  FixedText<16> paper;
  int32_t new_paper = 0;
  int32_t chosen_printer = 0;  // by the server
};
static_assert(offsetof(PrinterSetup, plot_feeds) == 20 && offsetof(PrinterSetup, paper) == 88 &&
              offsetof(PrinterSetup, new_paper) == 104 &&
              offsetof(PrinterSetup, chosen_printer) == 108);

}  // namespace qt7::spool
