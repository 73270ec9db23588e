// A link process inside the test: what it writes to the controller passes through a pipe, replies
// come through the queue, and nothing waits for a clock.
#pragma once
#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "ctl/link_process.h"
#include "qt7/ipc/messages/message_queue.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/attach.h"
#include "tests/support/key_files.h"

namespace qt7::ctl {

constexpr int kNoSemaphores = 0x7ffffff0;  // of a hit buffer that can't be locked

template <typename Link>
class LinkTest : public testing::Test {
 protected:
  LinkTest() {
    use_status_segment(nullptr);
    use_ring_buffer(nullptr);
    use_point_buffer(nullptr);
    attachment().controller.queue =
        MessageQueue::create(ipc_key(instance_key_file(kControllerQueueName, 0))).id();
    EXPECT_EQ(pipe2(pipe_, O_NONBLOCK), 0);
    link.settle_ms = 0;
    link.use_line(pipe_[1]);
    cv()->tip.data.probetype = 1;
    cv()->tip.data.rbyteoffset = 77;
  }
  ~LinkTest() override {
    for (const int end : pipe_) close(end);
    attachment().controller.queue = -1;
  }

  void message(int sender, int32_t code, std::string_view text = {}) {
    CtlMsg m = attachment().controller;
    m.type = kLinkProcess;
    m.sender = sender;
    m.code = code;
    m.text = text;
    ASSERT_EQ(PutMsg(m), 0);
  }
  void control(int32_t code) { message(kMeasuringProgram, code); }
  void reply(std::string_view line) { message(kPortReader, int32_t(line.size()), line); }

  // What the link has written since the last call.
  std::string written() {
    char bytes[4096];
    const ssize_t count = read(pipe_[0], bytes, sizeof bytes);
    return std::string(bytes, count > 0 ? count : 0);
  }
  // Codes that the measuring program gets; the last message is kept.
  std::vector<int32_t> answers() {
    std::vector<int32_t> codes;
    CtlMsg m = attachment().controller;
    while (GetMsg(m, kMeasuringProgram, IPC_NOWAIT) >= 0) {
      codes.push_back(m.code);
      last = m;
    }
    return codes;
  }
  std::vector<SetPoint> hits() {
    std::vector<SetPoint> all;
    for (SetPoint hit; GetPoint(hit) >= 0;) all.push_back(hit);
    return all;
  }

  test::PrivateTree tree;
  test::KeyFiles keys{tree};
  Link link;
  CtlMsg last;

 private:
  int pipe_[2];
};

}  // namespace qt7::ctl
