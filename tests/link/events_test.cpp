// Which requests the program accepts in which state, and what it tells the server.
#include "qt7/link/server/events.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/partner.h"
#include "qt7/store/program/program_set.h"
#include "tests/support/fakes.h"
#include "tests/support/key_files.h"

namespace qt7 {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Events : public testing::Test {
 protected:
  Events() {
    use_status_segment(nullptr);
    reset_events();
    EXPECT_TRUE(lock.take(kServerKeyFile, 0));
    EXPECT_EQ(attachment().server.open(), 0);
    MessageState(true);
    XdvName = 2;
    Fakes& calls = fakes();
    calls = {};
    calls.PrteAskOk = [](auto...) { return false; };  // a missing part isn't looked for again
    calls.qt7_execute = [this] { entered += "execute "; };
    calls.qt7_learn = [this] { entered += "learn "; };
    calls.qt7_append = [this] { entered += "append "; };
    calls.qt7_terminate = [this] { entered += "terminate "; };
    calls.qt7_kill = [this] { entered += "kill "; };
    calls.fpxvaltalk = [this](int request) { return request == 50 ? controller_refuses : 0; };
  }
  ~Events() override { fakes() = {}; }

  void send(int32_t code, int32_t status = 0) {
    ServerMessage message;
    message.code = code;
    message.status = status;
    EXPECT_TRUE(queue.send(getpid(), message));
  }
  void request(int32_t bits, int32_t process_part = 0) {
    ServerMessage message;
    message.code = kPassThrough;
    PassThroughData data;
    data.request = bits;
    data.part = "PLATE";
    data.file_kind = "llf";
    data.process_part = process_part;
    message.set(data);
    EXPECT_TRUE(queue.send(getpid(), message));
  }
  static int look() { return WaitLoop("test", true); }
  static void be_in(int mode, int32_t request) {
    cv()->LearnMode = mode;
    XdvPassthru = request;
    ResetCheckForMsg("test");
  }
  std::vector<int> states_told() {
    std::vector<int> states;
    ServerMessage message;
    while (queue.receive(ipc_key(kServerKeyFile), message, 0))
      if (message.code == kProgramStatus) states.push_back(message.get<StatusData>().state);
    return states;
  }

  test::PrivateTree tree;
  test::KeyFiles keys{tree};
  MessageQueue queue = MessageQueue::create(ipc_key(kServerKeyFile));
  ServingLock lock;
  std::string entered;
  int controller_refuses = 0;
};

TEST_F(Events, RunsStartOnlyFromIdleAndWithAPart) {
  request(kTerminateProgram);
  EXPECT_EQ(look(), 0);
  request(kExecuteProgram);
  look();
  EXPECT_EQ(entered, "terminate ") << "there is no such part";
  std::string path;
  EXPECT_EQ(f_InitFiles("PLATE", "llf", path), -90);
  tree.write(path, "x");
  request(kExecuteProgram);
  look();
  EXPECT_EQ(entered, "terminate execute ");
  EXPECT_EQ(cv()->LearnMode, kExecuteMode);
  request(kLearnPart, kAppendToPart);
  look();
  EXPECT_EQ(entered, "terminate execute ") << "not while one runs";
  request(kTerminateProgram);
  look();
  be_in(kIdleMode, 0);
  request(kLearnPart, kAppendToPart);
  look();
  be_in(kIdleMode, 0);
  request(kLearnPart);
  look();
  request(kGentleKill);
  look();
  EXPECT_EQ(entered, "terminate execute terminate append learn kill ");
  EXPECT_THAT(states_told(), ElementsAre(kIsExecuting, kIsLearning, kIsLearning));
}

TEST_F(Events, NoOtherRunStartsWhileAMissingPartIsAskedAbout) {
  fakes().PrteAskOk = [this](auto...) {
    std::string path;
    (void)f_InitFiles("PLATE", "llf", path);
    tree.write(path, "x");
    request(kExecuteProgram);
    look();
    request(kLearnPart);
    look();
    return entered += "answered ", true;
  };
  request(kExecuteProgram);
  look();
  EXPECT_EQ(entered, "answered execute ");
}

TEST_F(Events, TheQuestionAboutAPartNamesTheFolderThatTakesNoFile) {
  tree.write("/u/qt7/part/PLATE/cad", "a file, not a folder");
  std::string asked;
  fakes().PrteAskOk = [&](std::string_view, std::string_view question) {
    return asked = question, false;
  };
  request(kExecuteProgram);
  look();
  EXPECT_THAT(asked, HasSubstr("\n/u/qt7/part/PLATE/cad (Not a directory)\n"));
  EXPECT_EQ(entered, "terminate ");
}

TEST_F(Events, PauseLastsUntilContinue) {
  be_in(kLearnMode, kLearnPart);
  request(kExecuteProgram);
  EXPECT_EQ(look(), 0) << "not valid while learning";
  request(kPauseProgram);
  request(kPauseProgram);  // nor a second pause
  request(kContinueProgram);
  EXPECT_EQ(look(), 0);
  EXPECT_EQ(entered, "");
  EXPECT_THAT(states_told(), ElementsAre(kHasPaused, kHasContinued));

  WaitSet("pause key", kAskPause, false);
  request(kContinueProgram);
  EXPECT_EQ(look(), 0) << "a result left for this level was taken over";
  EXPECT_THAT(states_told(), ElementsAre(kHasPaused, kHasContinued));
}

TEST_F(Events, AfterAPauseOfTheControllerOnlyTheJogBoxContinues) {
  controller_refuses = 1;
  be_in(kExecuteMode, kExecuteProgram);
  request(kPauseProgram);
  request(kContinueProgram);
  EXPECT_EQ(look(), kErrAborted);
  request(kPauseProgram);
  fakes().DisplayPauseScreen = [](std::string_view) { cv()->jog_box_event = 0x12; };
  EXPECT_EQ(look(), 0);
  EXPECT_EQ(cv()->jog_box_event, 0x22);
  cv()->jog_box_event = 0x13;
  EXPECT_EQ(look(), -331) << "scan done";
}

TEST_F(Events, RepliesAreWaitedForByTheirCode) {
  send(22);
  send(23, 3);
  EXPECT_EQ(WaitForAction("test", 23), -301);
  send(23);
  EXPECT_EQ(WaitForAction("test", 23), 0);
  MessageState(false);
  request(kPauseProgram);
  EXPECT_EQ(CheckForAction("test"), 0);
  EXPECT_TRUE(queue.has_waiting(getpid())) << "the start reads no messages";
  MessageState(true);
  queue.remove();
  EXPECT_EQ(look(), -113);
}

TEST_F(Events, AReplyIsStillAwaitedWhenAScreenLooksForRequestsMeanwhile) {
  be_in(kExecuteMode, kExecuteProgram);
  int turns = 0;
  fakes().ServeIdleTurn = [&](bool polling) {
    if (polling || ++turns > 2) return;
    if (turns == 2) send(kPlotAndDelete, kNotFound);
    EXPECT_EQ(look(), 0);
  };
  EXPECT_EQ(WaitForAction("test", kPlotAndDelete), kErrNoReceiver);
  EXPECT_EQ(event_state().Mreq, kPassThrough);
}

TEST_F(Events, WhatArrivesDuringAPauseCountsOnceTheProgramGoesOn) {
  be_in(kExecuteMode, kExecuteProgram);
  request(kPauseProgram);
  send(kPlotAndDelete, kNotFound);
  request(kContinueProgram);
  EXPECT_EQ(WaitForAction("test", kPlotAndDelete), kErrNoReceiver);
  EXPECT_EQ(attachment().received.code, kPlotAndDelete);

  fakes().DisplayPauseScreen = [](std::string_view) { cv()->jog_box_event = 0x13; };
  int turns = 0;
  fakes().ServeIdleTurn = [&](bool) {
    if (++turns == 3) request(kContinueProgram);
  };
  request(kPauseProgram);
  EXPECT_EQ(look(), 0);
  EXPECT_EQ(look(), kScanEnded);
  EXPECT_THAT(states_told(), ElementsAre(kHasPaused, kHasContinued, kHasPaused, kHasContinued));
}

TEST_F(Events, APartnersAnswerMayComeBeforeItsRequestIsSeenToBeTaken) {
  be_in(kExecuteMode, kExecuteProgram);
  constexpr int32_t kQuestion = 61, kAnswer = 62;
  send(kAnswer, kNotFound);  // to an earlier question
  request(kPauseProgram);
  send(kQuestion);
  send(kAnswer);
  request(kContinueProgram);
  ServerMessage message;
  EXPECT_EQ(ask_partner("test", kQuestion, kAnswer, message, 5000), kOk);
}

TEST_F(Events, AServerThatWasKilledEndsTheWait) {
  lock.release();
  EXPECT_EQ(WaitForAction("test", 23), -113);
  EXPECT_EQ(WaitForAction("idle", kPassThrough), -113);
}

}  // namespace
}  // namespace qt7
