// Queues, and the connection to the message server.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/ipc/messages/controller_message.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/segments.h"
#include "tests/support/key_files.h"

namespace qt7 {
namespace {

class Messages : public testing::Test {
 protected:
  test::PrivateTree tree;
  test::KeyFiles keys{tree};
};

TEST_F(Messages, ControllerTextsArriveWhole) {
  CtlMsg sent{MessageQueue::create(ipc_key(instance_key_file(kControllerQueueName, 0))).id(),
              kLinkProcess,
              -77,
              kMeasuringProgram,
              {}};
  sent.text = std::string(195, 'x');
  ASSERT_EQ(PutMsg(sent), 0);
  CtlMsg received;
  received.queue = sent.queue;
  EXPECT_EQ(GetMsg(received, kMeasuringProgram, IPC_NOWAIT), -1);
  EXPECT_EQ(errno, ENOMSG);
  EXPECT_EQ(GetMsg(received, kLinkProcess, 0), 208);
  EXPECT_EQ(received.code, -77);
  EXPECT_EQ(received.sender, kMeasuringProgram);
  EXPECT_EQ(received.text, sent.text);

  PositionRecord position;
  position.xyz[0] = 1.5;  // has zero bytes
  position.wrist[1] = -99;
  sent.set(position);
  ASSERT_EQ(PutMsg(sent), 0);
  ASSERT_EQ(GetMsg(received, kLinkProcess, 0), 208);
  EXPECT_EQ(received.get<PositionRecord>().xyz[0], 1.5);
  EXPECT_EQ(received.get<PositionRecord>().wrist[1], -99);
}

TEST_F(Messages, KeyZeroHasNoQueue) {
  EXPECT_FALSE(MessageQueue::create(0));
  EXPECT_FALSE(MessageQueue::open(0));
  EXPECT_FALSE(MessageQueue::open(ipc_key("/usr/bin/NONE")));
}

TEST_F(Messages, ClientNeverReadsWhatWasSentToAnEarlierProcessWithItsId) {
  ServerClient client;
  EXPECT_EQ(client.open(), kErrSystem);
  EXPECT_EQ(client.error_number(), ENOENT);
  const MessageQueue queue = MessageQueue::create(ipc_key(kServerKeyFile));
  ASSERT_TRUE(queue.send(getpid(), ServerMessage{}));
  EXPECT_TRUE(queue.has_waiting(getpid()));
  ASSERT_EQ(client.open(), 0);
  ServerMessage message;
  EXPECT_EQ(client.receive(message, 0), kErrNoMessage);
  EXPECT_EQ(client.await(message), kErrSystem) << "nobody serves this queue";
}

TEST(Processes, AnEndedChildCountsAsDeadBeforeItIsReaped) {
  const int child = fork();
  if (child == 0) pause();
  const ProcessMark mark(child);
  EXPECT_TRUE(mark.alive());
  kill(child, SIGKILL);
  siginfo_t ended;
  waitid(P_PID, child, &ended, WEXITED | WNOWAIT);
  EXPECT_FALSE(mark.alive());
  waitpid(child, nullptr, 0);
  EXPECT_FALSE(mark.alive());
  EXPECT_FALSE(ProcessMark().alive());
}

TEST_F(Messages, OnlyOneProcessServesAKeyFile) {
  {
    ServingLock first, second;
    EXPECT_FALSE(is_served(kServerKeyFile));
    EXPECT_TRUE(first.take(kServerKeyFile, 0));
    EXPECT_FALSE(second.take(kServerKeyFile, 20));
    EXPECT_TRUE(is_served(kServerKeyFile));
    struct stat file;
    ASSERT_EQ(stat(real_path(kServerKeyFile).c_str(), &file), 0);
    EXPECT_EQ(file.st_mode & 066, 0u) << "others could take the lock";
  }
  EXPECT_FALSE(is_served(kServerKeyFile));
}

TEST_F(Messages, QueuesSegmentsAndSemaphoresAreTheirOwnersAlone) {
  const int32_t key = ipc_key(kErrorTableKeyFile);
  msqid_ds queue;
  shmid_ds segment;
  semid_ds set;
  ASSERT_EQ(msgctl(MessageQueue::create(key).id(), IPC_STAT, &queue), 0);
  ASSERT_EQ(shmctl(MakeShm(100, key), IPC_STAT, &segment), 0);
  ASSERT_EQ(semctl(MakeSem(key, 1), 0, IPC_STAT, &set), 0);
  for (const ipc_perm& rights : {queue.msg_perm, segment.shm_perm, set.sem_perm})
    EXPECT_EQ(rights.mode & 0777, 0600u);

  const int32_t open_key = ipc_key(kCompensationKeyFile);
  ASSERT_GE(msgget(open_key, IPC_CREAT | 0666), 0);
  EXPECT_FALSE(MessageQueue::create(open_key)) << "one that was laid out for us";
}

}  // namespace
}  // namespace qt7
