// The print queues of the message server. This process plays requester, drivers and the window that
// asks the operator.
#include <gmock/gmock.h>

#include <ctime>

#include "qt7/foundation/paths.h"
#include "tests/system/running_system.h"

namespace qt7 {
namespace {

class PrintQueues : public test::RunningSystem {
 protected:
  static ServerMessage print(int32_t code, const std::string& file, int32_t device = 3) {
    ServerMessage message = request(code);
    PrintData data;
    data.file = file;
    data.device = device;
    message.set(data);
    return message;
  }
  ServerMessage end_of(int32_t code, int32_t status) {
    ServerMessage end = request(code);
    end.status = status;
    return end;
  }
  // What the next message to this process is: the order of answers and jobs matters.
  ServerMessage any() {
    ServerMessage message;
    EXPECT_TRUE(test::wait_for([&] { return shell.receive(message, 100) == 0; }));
    return message;
  }
  int queue_files() {
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(tree("/temp")))
      count += entry.path().filename().string().starts_with("Q");
    return count;
  }
  // The server has served everything sent before.
  void settle() { EXPECT_EQ(ask(request(68)).status, kUnknownCode); }

  int server = start_server();
};

TEST_F(PrintQueues, FilesAreCopiedAndGoToTheDriverOneByOne) {
  tree.write("/u/tmp/report", "one");
  EXPECT_EQ(ask(print(10, "/u/tmp/report")).status, kNotFound) << "no driver";
  EXPECT_TRUE(tree.exists("/u/tmp/report"));
  send(request(11));
  EXPECT_EQ(ask(request(kCountPrinters)).tag, 1);
  EXPECT_EQ(ask(print(9, "/u/tmp/missing")).status, kQueueFull);

  send(print(10, "/u/tmp/report"));
  const auto job = any().get<PrintData>();
  EXPECT_EQ(any().status, kDone) << "the answer";
  EXPECT_FALSE(tree.exists("/u/tmp/report"));
  EXPECT_EQ(job.requested_file, "/u/tmp/report");
  EXPECT_EQ(tree.read(job.file.str()), "one");
  tree.write("/u/tmp/plot", "two");
  EXPECT_EQ(ask(print(56, "/u/tmp/plot", 8)).status, kDone) << "without a plotter to the printer";
  EXPECT_EQ(queue_files(), 2);
  send(end_of(12, 0));
  EXPECT_EQ(any().get<PrintData>().requested_file, "/u/tmp/plot");
  send(end_of(12, 0));
  settle();
  EXPECT_EQ(queue_files(), 0);
  EXPECT_TRUE(tree.exists("/u/tmp/plot"));
}

TEST_F(PrintQueues, ANewFileNeverTakesThePlaceOfOneThatIsHeld) {
  std::vector<std::string> held;
  for (std::time_t second = std::time(nullptr), end = second + 30; second < end; ++second) {
    char name[32];
    std::strftime(name, sizeof name, "/temp/Q%y%m%d%H%M%S", std::localtime(&second));
    tree.write(held.emplace_back(name), "held");
  }
  tree.write("/u/tmp/report", "new");
  send(request(11));
  send(print(9, "/u/tmp/report"));
  EXPECT_EQ(tree.read(any().get<PrintData>().file.str()), "new");
  for (const std::string& name : held) EXPECT_EQ(tree.read(name), "held") << name;
}

TEST_F(PrintQueues, LinesTakeAnotherPrinterAndAbsentOnesSwallowJobs) {
  send(request(7));  // only the plotter has a driver
  send(print(65, "a line"));
  const ServerMessage line = any();
  EXPECT_EQ(line.code, kPrintLine);
  EXPECT_EQ(line.get<PrintData>().file, "") << "meant for printer 0 alone";
  EXPECT_EQ(any().status, kDone);
  send(end_of(6, 0));
  send(print(62, "a line"));
  EXPECT_EQ(any().get<PrintData>().file, "a line");
  any();
  ServerMessage names = request(kPrinterNames);  // all empty
  send(names);
  tree.write("/u/tmp/report", "x");
  EXPECT_EQ(ask(print(10, "/u/tmp/report")).status, kDone);
  EXPECT_TRUE(tree.exists("/u/tmp/report"));
}

TEST_F(PrintQueues, OperatorDecidesAboutAFailedJob) {
  send(request(11));
  send(request(kAskOperator));
  tree.write("/u/tmp/report", "x");
  send(print(9, "/u/tmp/report"));
  const ServerMessage job = any();
  any();
  EXPECT_EQ(ask(print(9, "/u/tmp/report")).status, kDone);
  ServerMessage astray = request(kFlush);
  astray.tag = INT32_MIN;  // no queue
  send(astray);
  for (const int32_t answer : {kRetry, kGoOn, kFlush}) {
    EXPECT_EQ(ask(print(9, "/u/tmp/report")).status, kDone);
    send(end_of(12, 9));
    EXPECT_EQ(any().get<StatusData>().text, "Printer Error");
    send(request(answer));
    if (answer == kFlush) break;
    const bool same = any().get<PrintData>().file == job.get<PrintData>().file;
    EXPECT_EQ(same, answer == kRetry);
  }
  settle();
  EXPECT_EQ(queue_files(), 0);
}

TEST_F(PrintQueues, WhatIsLostWithADriverIsToldOnce) {
  constexpr int32_t kNoticeOfPrinter1 = 10;
  send(request(11));
  send(request(kAskOperator));
  const auto is_silent = [&] {
    send(request(68));
    return any().code == 68;
  };
  send(request(11));
  EXPECT_TRUE(is_silent()) << "nothing was lost";
  tree.write("/u/tmp/report", "x");
  send(print(9, "/u/tmp/report"));
  any();
  any();
  EXPECT_EQ(ask(print(9, "/u/tmp/report")).status, kDone);
  send(request(11));
  EXPECT_EQ(next(kAskOperator).tag, kNoticeOfPrinter1);
  EXPECT_EQ(queue_files(), 0);
  ServerMessage seen = request(kGoOn);
  seen.tag = kNoticeOfPrinter1;
  send(seen);
  send(request(11));
  EXPECT_TRUE(is_silent());
}

TEST_F(PrintQueues, WhatWaitedAtAPowerCutIsToldAndCleared) {
  constexpr int32_t kNoticeOfAnyPrinter = 13;
  tree.write("/temp/Q4711", "of somebody else");
  tree.write("/u/tmp/report", "x");
  const auto start_again = [this] {
    kill(server, SIGKILL);
    ASSERT_TRUE(test::wait_for([&] { return ended(server); }));
    server = start_server();
    send(request(kAskOperator));
  };
  for (const bool of_file : {true, false}) {
    send(request(11));
    send(of_file ? print(9, "/u/tmp/report") : print(33, "a line"));
    any();
    any();
    start_again();
    EXPECT_EQ(next(kAskOperator).tag, kNoticeOfAnyPrinter) << of_file;
    EXPECT_THAT(list_directory("/temp"), testing::ElementsAre("Q4711"));
  }
  send(request(11));
  send(print(33, "a line"));
  any();
  any();
  send(end_of(12, 0));
  settle();
  start_again();
  send(request(68));
  EXPECT_EQ(any().code, 68) << "nothing was lost";
}

TEST_F(PrintQueues, StopAsksWhatToDoWithQueuedJobs) {
  send(request(11));
  send(request(kAskOperator));
  tree.write("/u/tmp/report", "x");
  send(print(9, "/u/tmp/report"));
  any();
  any();
  EXPECT_EQ(ask(print(9, "/u/tmp/report")).status, kDone);
  send(request(kStopSystem));
  EXPECT_EQ(next(kAskOperator).tag, 3);
  ServerMessage flush = request(kFlush);
  flush.tag = 3;
  send(flush);
  EXPECT_EQ(next(kClose).status, 0) << "to the driver";
  send(end_of(12, 0));
  send(request(13));
  EXPECT_EQ(next(kClose).status, 0) << "to the window";
  EXPECT_EQ(next(kClose).status, kServerLeaves);
  expect_nothing_left();
  EXPECT_EQ(queue_files(), 0);
}

}  // namespace
}  // namespace qt7
