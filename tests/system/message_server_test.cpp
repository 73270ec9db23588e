// What the message server answers to whom.
#include "qt7/ipc/segments/segments.h"
#include "tests/system/running_system.h"

namespace qt7 {
namespace {

class MessageServer : public test::RunningSystem {};

TEST_F(MessageServer, AnswersRequestsWithoutAnInstance) {
  start_server();
  const struct {
    int32_t code, status;
  } rows[] = {{68, kUnknownCode}, {0, kUnknownCode},       {78, kUnknownCode}, {4, kNotFound},
              {2, kNotFound},     {16, kNotFound},         {22, kNotFound},    {18, kNotStarted},
              {24, kNotStarted},  {kPrintLine, kNotFound}, {26, kNotFound},    {49, kDone}};
  for (const auto& row : rows) EXPECT_EQ(ask(request(row.code)).status, row.status) << row.code;
  ServerMessage no_program = start_request(2, 0);
  EXPECT_EQ(ask(no_program).status, kNotStarted);
  no_program = start_request(2, 3);
  EXPECT_EQ(ask(no_program).status, kNotStarted) << "that build isn't installed";
}

TEST_F(MessageServer, InstanceGetsItsSegmentsAndAControllerQueueWhenItWantsOne) {
  start_server();
  for (const int32_t option_word : {0x802, 0x800, 0x800}) {
    ServerMessage open = request(kOpenInstance);
    StartData start;
    start.system_id = start.option_word = option_word;
    open.set(start);
    const ServerMessage answer = ask(open);
    ASSERT_EQ(answer.status, kDone);
    const auto keys = answer.get<KeySet>();
    EXPECT_EQ(keys.controller_queue_key != 0, option_word == 0x800);
    for (int i = 0; i < kInstanceSegments; ++i)
      EXPECT_EQ(segment_size(keys.segments[i]), kSegmentRows[i].size);
    EXPECT_EQ(ask(open).status, kExists);
    start.system_id = 5;
    open.set(start);
    EXPECT_EQ(ask(open).status, kNotFound) << "one instance at a time";
    EXPECT_EQ(ask(request(kAttachInstance)).get<KeySet>().segments[0], keys.segments[0]);

    // What one instance leaves in the controller queue isn't for the next.
    const MessageQueue queue = MessageQueue::open(keys.controller_queue_key);
    EXPECT_FALSE(queue && queue.has_waiting(1));
    EXPECT_EQ(queue && queue.send(1, ServerMessage{}), option_word == 0x800);
    EXPECT_EQ(ask(request(kClose)).status, kDone);
    EXPECT_EQ(segment_size(keys.segments[0]), 0);
  }
}

TEST_F(MessageServer, PassesRequestsAndStatesBetweenShellAndMeasuringProgram) {
  start_server();
  const int program = start_measuring();
  EXPECT_EQ(ask(start_request(2)).other_pid, program) << "nothing is started twice";
  EXPECT_EQ(ask(pass_through(getpid(), kExecuteProgram)).status, kNotFound);
  // There is no such part, so the program stays idle and says so.
  EXPECT_EQ(ask(pass_through(program, kExecuteProgram)).status, kDone);
  const ServerMessage state = next(kProgramStatus);
  EXPECT_EQ(state.get<StatusData>().state, kIsIdle);
  EXPECT_EQ(state.other_pid, program);
  // Another process may not.
  if (const int other = fork(); other == 0) {
    ServerClient client;
    ServerMessage message = pass_through(program, kGentleKill);
    const bool refused = client.open() == 0 && client.send(message) == 0 &&
                         client.await(message) == 0 && message.status == kNotTheStarter;
    _exit(refused ? 0 : 1);
  } else {
    int status = -1;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
  }
  send(pass_through(program, kGentleKill));
  const ServerMessage notice = next(kStartMeasuring);
  EXPECT_EQ(notice.status, kProgramEnded);
  EXPECT_EQ(notice.other_pid, program);
}

TEST_F(MessageServer, AuxiliaryProgramsAreStartedOnceAndForgottenWhenTheyDie) {
  start_server();
  tree.write("/u/qt7/xeq/tallyset",
             "#!/bin/sh\necho $1 > $QT7_ROOT/u/tmp/argument\nexec sleep 5 > /dev/null 2>&1\n");
  std::filesystem::permissions(tree("/u/qt7/xeq/tallyset"), std::filesystem::perms::owner_all);
  ServerMessage start = request(kStartStatistics);
  StartData data;
  data.system_id = 41;
  start.set(data);
  send(start);
  EXPECT_TRUE(test::wait_for([&] { return tree.read("/u/tmp/argument") == "41\n"; }));
  // This process plays the package's part.
  EXPECT_EQ(ask(request(kStatisticsUp)).status, kDone);
  EXPECT_EQ(next(kStartStatistics).other_pid, getpid());
  ServerMessage command = request(kStatisticsCommand);
  command.tag = 5;
  send(command);
  EXPECT_EQ(next(kStatisticsCommand).tag, 5) << "the command itself";
  EXPECT_EQ(next(kStatisticsCommand).status, kDone) << "its acknowledgement";
  ServerMessage message = request(kStatisticsMessage);
  message.other_pid = getpid();
  EXPECT_EQ(ask(message).status, 0);
  send(request(kStatisticsEnded));
  EXPECT_EQ(ask(request(kStatisticsCommand)).status, kNotFound);
}

TEST_F(MessageServer, AClientThatDoesNotReadHoldsUpNobody) {
  start_server();
  const int sleeper = fork();
  if (sleeper == 0) {
    pause();
    _exit(0);
  }
  const MessageQueue queue = MessageQueue::open(ipc_key(kServerKeyFile));
  ServerMessage for_sleeper = request(68);
  for_sleeper.pid = sleeper;
  const auto flood = [&] {
    for (int i = 0; i < 300; ++i)
      ASSERT_TRUE(test::wait_for([&] { return queue.send(ipc_key(kServerKeyFile), for_sleeper); }));
  };
  flood();
  EXPECT_EQ(ask(request(68)).status, kUnknownCode);
  kill(sleeper, SIGKILL);
  waitpid(sleeper, nullptr, 0);
  flood();
  EXPECT_EQ(ask(request(68)).status, kUnknownCode);
  EXPECT_TRUE(
      test::wait_for([&] { return ask(request(68)).status && !queue.more_than_half_full(); }));
}

}  // namespace
}  // namespace qt7
