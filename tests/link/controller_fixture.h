// A controller link without processes: what the real one does between two polls of the measuring
// program happens inside its poll for requests.
#pragma once
#include <gtest/gtest.h>
#include <sys/ipc.h>
#include <sys/msg.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "qt7/ipc/messages/command_tags.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/startup.h"
#include "qt7/link/machine_controller.h"
#include "qt7/link/server/attach.h"
#include "tests/support/fakes.h"
#include "tests/support/forwarding_controller.h"
#include "tests/support/private_tree.h"

namespace qt7::test {

// The controller of a machine whose abilities the test chooses.
class TestMachine : public ForwardingController {
 public:
  bool table = false, wrist = false, moves_by_itself = false;

  int CanDoDCC(char ability) override {
    if (ability == 'T') return table ? 0 : -312;
    if (ability == 'W') return wrist ? 0 : -311;
    return inner->CanDoDCC(ability);
  }
  int GetMachineInfo(char ability) override {
    return ability == 'o' ? moves_by_itself : inner->GetMachineInfo(ability);
  }
};

class ControllerTest : public testing::Test {
 protected:
  ControllerTest() {
    use_status_segment(nullptr);
    use_point_buffer(nullptr);
    use_ring_buffer(nullptr);
    ResetPB();
    ResetAll();
    reset_controller_link();
    fakes().controller = &machine;
    fakes().CheckForAction = [this](const char*) { return poll(); };
    XdvName = 0;
    attachment().controller.queue = msgget(IPC_PRIVATE, 0600);
  }
  ~ControllerTest() override {
    msgctl(attachment().controller.queue, IPC_RMID, nullptr);
    attachment().controller.queue = -1;
    fakes().controller = nullptr;
    use_status_segment(nullptr);
    reset_controller_link();
    fakes() = {};
    XdvName = 0;
  }

  // Takes what is in the ring and answers as a standing machine.
  virtual int poll() {
    RingSlot slot;
    while (GetNext(slot) >= 0) {
      lines.push_back(slot);
      if (on_line && on_line(slot)) continue;
      if (slot.tag == kAwaitEndOfMove) answer(kAnswerMoveEnded);
      if (slot.tag == kReadPosition || slot.tag == kReadTablePosition)
        answer(kAnswerPosition, position);
      if (slot.tag == kReadInputs) answer(kAnswerInputs);
      if (slot.tag == kReadOutputs) answer(kAnswerOutputs);
    }
    return 0;
  }
  template <typename Record = PositionRecord>
  void answer(int code, const Record& record = {}) {
    CtlMsg message;
    message.queue = attachment().controller.queue;
    message.type = kMeasuringProgram;
    message.code = code;
    message.sender = kLinkProcess;
    message.set(record);
    ASSERT_EQ(PutMsg(message), 0);
  }

  // The texts sent since the last call, queries of position and end of move left out.
  std::vector<std::string> sent() {
    poll();
    std::vector<std::string> texts;
    for (const RingSlot& line : lines) {
      std::string text = line.text.str();
      if (text.ends_with("\r\n")) text.resize(text.size() - 2);
      if (text != "GETPOS" && text != "SHOW MOVABS") texts.push_back(text);
    }
    lines.clear();
    return texts;
  }

  PrivateTree tree;
  TestMachine machine;
  PositionRecord position;
  std::vector<RingSlot> lines;
  std::function<bool(const RingSlot&)> on_line;  // true: it has been answered
};

using Lines = std::vector<std::string>;

}  // namespace qt7::test
