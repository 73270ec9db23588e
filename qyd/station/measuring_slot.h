// Follows the one measuring program through the server's reports. A run takes two steps: the
// program is started, and once it is idle the operator's command is passed through to it.
#pragma once
#include <deque>
#include <functional>
#include <optional>
#include <string>

#include "qt7/ipc/messages/server_message.h"

namespace qt7::qyd {

// The tags of the requests.
enum class Run { kContinuous = 4, kLearn = 100, kAppend = 101, kInspect = 102, kInSteps = 114 };
enum class SlotState { kRunning = 1, kPaused = 2, kIdle = 4, kEmpty = 5 };

class MeasuringSlot {
 public:
  using Send = std::function<bool(ServerMessage&)>;
  explicit MeasuringSlot(Send send) : send_(std::move(send)) {}

  void StartDalvo(Run run);
  bool pause();              // whether a running program was asked to
  void ask_to_end(int tag);  // also one that is still starting; its command is dropped
  void take(const ServerMessage& message);
  void server_died();

  SlotState status() const { return status_; }
  bool AnyBodyRunning() const;
  // From the start request to the end notice: so long the controller's line is the program's.
  bool QT7Loaded() const { return awaits_reply_ || APID_ != 0; }
  bool LoadingQT7() const { return command_.has_value(); }
  int APID() const { return APID_; }

  // For the window, which takes them when it is free.
  std::deque<std::string> notices;
  bool run_changed = false;      // executing, continued or paused was reported
  bool shells_turn = false;      // the program is idle or gone
  bool homing_in_doubt = false;  // it lost the controller, or was told to have it homed

 private:
  void take_start_result(const ServerMessage& message);
  void take_report(int pid, int report);
  void became_idle();
  void SendPassthru();
  bool request(PassThroughData data, int tag);
  void back_to_shell();
  void fail_start(const std::string& why);

  Send send_;
  SlotState status_ = SlotState::kEmpty;
  int APID_ = 0;
  int idle_before_reply_ = 0;  // process id
  bool awaits_reply_ = false;
  std::optional<Run> command_;  // not yet passed through
  std::optional<int> end_tag_;  // the program is to end
};

}  // namespace qt7::qyd
