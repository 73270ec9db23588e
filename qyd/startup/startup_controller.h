// The machine controller as the shell speaks with it, while no measuring program runs: whether it
// answers, its parameters, and homing. There is one implementation for each kind.
#pragma once
#include <string>

namespace qt7::qyd {

enum HomeStatus : int {
  kHomed = 0,
  kNotHomed = 1,
  kErrorReported = 2,
  kGivenUp = 99,  // cancelled or refused
  kNoAnswer = -82,
  kFellSilent = -128,
};

class StartupController {
 public:
  virtual ~StartupController() = default;  // closes

  virtual bool ServoReadValues() = 0;  // whether its parameter file is there
  virtual bool OpenServo() = 0;        // else the reason has been shown
  virtual void CloseServo() = 0;
  virtual int ServoPowerOn() = 0;  // 0 or kNoAnswer
  virtual int ServoHomed(bool quick) = 0;

  // Parameters, the question to the operator, and homing. Keeps `homed` true to the machine.
  virtual void initialise(bool& homed) = 0;

  // Stops a homing that is under way, for an end that doesn't come back to its loop.
  static void abandon_homing();

 protected:
  // Under the homing box, until the machine is homed, fails, or the homing is called off.
  int gohome(const std::string& box_text, double poll_s);
  bool was_called_off() const { return called_off_; }  // the latest one

  virtual void begin_homing() = 0;
  virtual int homing_status() = 0;
  virtual int CancelHoming() = 0;  // 0 when the machine is known to stand

 private:
  bool called_off_ = false;
};

}  // namespace qt7::qyd
