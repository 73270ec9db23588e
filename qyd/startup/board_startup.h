// The start-up of the counter board: the operator takes the machine home and presses a button.
#pragma once
#include "qyd/startup/counter_board.h"
#include "qyd/startup/startup_controller.h"

namespace qt7::qyd {

class BoardStartup : public StartupController {
 public:
  bool ServoReadValues() override;
  bool OpenServo() override { return true; }  // each of its operations opens the channel
  void CloseServo() override { board_.channel.CloseImbed(); }
  int ServoPowerOn() override { return board_.IsMX() ? 0 : kNoAnswer; }
  int ServoHomed(bool) override { return board_.IsMXHomed() ? kHomed : kNotHomed; }
  void initialise(bool& homed) override;

 private:
  void begin_homing() override {}
  int homing_status() override;
  int CancelHoming() override { return 0; }

  CounterBoard board_;
};

}  // namespace qt7::qyd
