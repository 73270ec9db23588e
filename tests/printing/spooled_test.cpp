// Drivers and the printer-error window as processes behind the real spooler.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <thread>

#include "qt7/foundation/paths.h"
#include "sim/operator/hands.h"
#include "sim/operator/virtual_display.h"
#include "tests/printing/running_printers.h"
#include "tests/support/pictures.h"

// Behind the test framework, whose names its macros would replace.
#include <X11/Xatom.h>
#include <X11/Xlib.h>

namespace qt7 {
namespace {

using test::wait_for;
using testing::HasSubstr;

using Spooled = test::RunningPrinters;

TEST_F(Spooled, DriversStartByRoleAndEndWithTheSystem) {
  tree.write("/u/tmp/P1", "of a printer that has gone");
  connect(1, "/temp/report");
  connect(2, "/temp/drawing", "vecplot", "HP-GL plotter");
  start_drivers();
  ASSERT_EQ(children.size(), 2u);
  EXPECT_FALSE(tree.exists("/u/tmp/P1"));
  EXPECT_EQ(tree.read("/u/tmp/P2"), "Dot-matrix black\ndotprintBW 0 69 0\nA4 120 72 1\n");
  EXPECT_EQ(ask(request(kCountPrinters)).tag, 2);

  queue_line(1, "first\n");
  queue_file(spool::kPlotOnDevice, 10, "WINDOW(0,0.0,0.0,10.0,10.0)\nM(0.0,0.0)\n");
  queue_file(spool::kPrintOnDevice, 8, "second\n");
  send(request(kStopSystem));
  for (const int process : {children[0], children[1], server})
    EXPECT_TRUE(wait_for([&] { return ended(process); }));
  EXPECT_THAT(tree.read("/temp/report"), testing::EndsWith("first\nsecond\n"));
  EXPECT_THAT(tree.read("/temp/drawing"), HasSubstr("SP1;PU0,0;"));
  EXPECT_THAT(list_directory("/temp"), testing::ElementsAre("drawing", "report"));
}

TEST_F(Spooled, ADriverThatCantWorkSaysWhyAndLeaves) {
  const std::pair<const char*, const char*> kCases[] = {
      {"0 /dev/null P 0", "Usage: "},
      {"3 /dev/null P 0 Model", "printid device ps ioctl \"description\"\n"},
      {"0 /dev/M_PRINTER P 0 Model", "ERROR: Model: device does not exist /dev/M_PRINTER\n"},
      {"1 /temp P 0 Model", "ERROR: Model: unable to open /temp\nModel: Done with exit\n"},
  };
  for (const auto& [arguments, said] : kCases) {
    const std::string output =
        test::output_of(test::built_program("dotprint ") + arguments + "; echo status $?");
    EXPECT_THAT(output, testing::AllOf(HasSubstr(said), testing::EndsWith("status 0\n")));
  }
  EXPECT_EQ(ask(request(kCountPrinters)).tag, 0);
}

class Asked : public Spooled {
 protected:
  Asked() {
    setenv("PRTALERTRESTRAIN", "1", 1);
    window = start_program("/bin/sh", {"sh", "-c", R"(exec "$0" >"$1")",
                                       test::built_program("prtalert"), tree(kSaid)});
    children.push_back(window);
    EXPECT_TRUE(wait_for([&] { return spooler().error_window == window; }));
  }
  // The window has taken the answer when it has named the button.
  bool answer(const char* button) {
    const std::string line = std::string("\n") + button + "\n";
    const std::size_t before = tree.read(kSaid).rfind(line);
    return wait_for([&] { return hands.press(button); }) &&
           wait_for([&] { return tree.read(kSaid).rfind(line) != before; });
  }

  static constexpr const char* kSaid = "/u/tmp/said";
  sim::VirtualDisplay display;
  sim::Hands hands;
  int window;
};

TEST_F(Asked, EveryFailedJobIsAQuestion) {
  connect(2, "/temp/drawing", "vecplot", "HP-GL plotter");
  start_drivers();
  for (int n = 0; n < 10; ++n) queue_file(spool::kPlotOnDevice, 10, "no plot\n");
  ASSERT_TRUE(wait_for([&] { return hands.sees("CONTINUE"); }));
  EXPECT_FALSE(hands.sees("RETRY")) << "a damaged plot stays so";
  test::picture("damaged_plot");
  for (int n = 0; n < 10; ++n) ASSERT_TRUE(answer("CONTINUE")) << n;
  EXPECT_TRUE(comes_to_rest());

  queue_file(spool::kPlotOnDevice, 10, "no plot\n");
  queue_line(2, "it waits");
  ASSERT_TRUE(answer("FLUSH"));
  EXPECT_TRUE(comes_to_rest());
  EXPECT_THAT(list_directory("/temp"), testing::ElementsAre("drawing"));
  EXPECT_EQ(tree.read("/temp/drawing"), "");
}

TEST_F(Asked, APrinterThatIsOffHoldsUpNoRunThatLeavesItAlone) {
  connect(1, "/dev/full", "dotprint", "PCL colour");
  start_drivers();
  const auto control_pages = [&](bool program_ends) {
    spool::PrinterSetup setup;
    setup.printer = 1;
    setup.program_ends = setup.page_feed = program_ends;
    ServerMessage job = request(spool::kSetupPrinter);
    job.set(setup);
    return ask(job).status;
  };
  ASSERT_EQ(control_pages(false), kDone);
  ASSERT_EQ(control_pages(true), kDone);
  EXPECT_TRUE(comes_to_rest());

  // A report has failed, and nobody answers for days.
  queue_line(1, "fails");
  ASSERT_TRUE(wait_for([&] { return hands.sees("RETRY"); }));
  for (int line = 0; line < 150; ++line) queue_line(1, "waits");
  for (int run = 0; run < 1000; ++run) ASSERT_EQ(control_pages(run % 2 == 1), kDone);
  for (int line = 0; line < 1840; ++line) queue_line(1, "waits");
}

TEST_F(Asked, TheQuestionComesUpAgainAboveTheSystemsWindowsButNotAboveOthers) {
  connect(0, "/dev/full");
  start_drivers();
  queue_line(0, "fails");
  ASSERT_TRUE(wait_for([&] { return hands.is_on_top("RETRY"); }));
  const std::unique_ptr<Display, int (*)(Display*)> screen(XOpenDisplay(nullptr), XCloseDisplay);
  const auto cover = [&screen](const char* role) {
    Display* display = screen.get();
    const Window window =
        XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, DisplayWidth(display, 0),
                            DisplayHeight(display, 0), 0, 0, 0);
    XChangeProperty(display, window, XInternAtom(display, "WM_WINDOW_ROLE", False), XA_STRING, 8,
                    PropModeReplace, reinterpret_cast<const unsigned char*>(role),
                    static_cast<int>(std::strlen(role)));
    XMapRaised(display, window);
    XSync(display, False);
  };
  cover("QT7");
  EXPECT_FALSE(hands.is_on_top("RETRY"));
  EXPECT_TRUE(wait_for([&] { return hands.is_on_top("RETRY"); }));
  cover("browser");
  std::this_thread::sleep_for(std::chrono::seconds(1));
  EXPECT_FALSE(hands.is_on_top("RETRY"));
}

TEST_F(Asked, AfterRetryTheJobArrivesAndThenThoseThatWaited) {
  const std::string pipe = tree("/temp/pipe");
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  connect(0, "/temp/pipe");
  start_drivers();
  std::string received;
  const auto has_received = [&](std::string_view end) {
    for (char byte; read(reader, &byte, 1) == 1;) received += byte;
    return received.ends_with(end);
  };
  queue_line(0, "zero ");
  ASSERT_TRUE(wait_for([&] { return has_received("zero "); }));
  close(reader);
  for (const char* text : {"one ", "two ", "three"}) queue_line(0, text);
  ASSERT_TRUE(wait_for([&] { return hands.sees("RETRY"); }));
  reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  ASSERT_TRUE(answer("RETRY"));
  EXPECT_TRUE(wait_for([&] { return has_received("zero one two three"); })) << received;
  close(reader);
}

TEST_F(Asked, WhatWaitedForADriverThatStartsAgainIsToldToBeLost) {
  connect(0, "/dev/full");
  start_drivers();
  queue_line(0, "fails");
  queue_line(0, "waits");
  ASSERT_TRUE(wait_for([&] { return hands.sees("RETRY"); }));
  kill(children.back(), SIGKILL);
  connect(0, "/temp/report");
  start_drivers();
  ASSERT_TRUE(answer("CONTINUE"));  // to the failed job
  ASSERT_TRUE(wait_for([&] { return hands.sees("CONTINUE"); }));
  EXPECT_FALSE(hands.sees("FLUSH"));
  test::picture("lost_jobs");
  ASSERT_TRUE(answer("CONTINUE"));
  queue_line(0, "new");
  EXPECT_TRUE(wait_for([&] { return tree.read("/temp/report").ends_with("new"); }));
}

TEST_F(Asked, AtTheEndThereIsNothingToRetryScreenshots) {
  connect(0, "/dev/full");
  start_drivers();
  queue_line(0, "fails");
  ASSERT_TRUE(wait_for([&] { return hands.sees("RETRY"); }));
  test::picture("printer_error");
  send(request(kStopSystem));
  next(kStopSystem);
  ASSERT_TRUE(answer("CONTINUE"));
  ASSERT_TRUE(wait_for([&] { return hands.sees("FLUSH"); }));
  EXPECT_FALSE(hands.sees("RETRY"));
  test::picture("printing_at_the_end");
  hands.press("FLUSH");
  for (const int process : {window, server}) EXPECT_TRUE(wait_for([&] { return ended(process); }));
}

TEST_F(Asked, TheWindowEndsWhenToldAlsoDuringAQuestion) {
  connect(0, "/dev/full");
  start_drivers();
  queue_line(0, "fails");
  ASSERT_TRUE(wait_for([&] { return hands.sees("RETRY"); }));
  ASSERT_TRUE(MessageQueue::open(ipc_key(kServerKeyFile)).send(window, request(kClose)));
  EXPECT_TRUE(wait_for([&] { return ended(window); }));
  EXPECT_THAT(tree.read(kSaid), testing::EndsWith("Printer Error Handler: Normal Exit\n"));
}

TEST_F(Asked, WindowAndDriversEndWithAServerThatIsKilled) {
  connect(0, "/dev/full");
  start_drivers();
  queue_line(0, "fails");
  ASSERT_TRUE(wait_for([&] { return hands.sees("RETRY"); }));
  kill(server, SIGKILL);
  for (const int process : children) EXPECT_TRUE(wait_for([&] { return ended(process); }));
}

}  // namespace
}  // namespace qt7
