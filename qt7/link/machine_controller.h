// What each kind of machine controller does in its own way. The program's wiring chooses the one
// that is used.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/link/controller_request.h"

namespace qt7 {

class ControllerProtocol;

class MachineController {
 public:
  virtual ~MachineController() = default;

  virtual int FpxValTalk(ControllerCode code) = 0;  // serves one request
  virtual int GetNewCounter(double out[9]) = 0;
  virtual int CheckPoints(int hits, int seconds) = 0;
  virtual int CheckCtllinkError() = 0;

  virtual int CanDoDCC(char ability) = 0;
  virtual int GetMachineInfo(char ability) = 0;
  virtual bool IsTTP() = 0;
  virtual bool FlyCapable() = 0;
  virtual int servo_kind() = 0;
  virtual double GETservovalue(int index) = 0;
  virtual void SETservovalue(int index, double value) = 0;
  virtual int GETservotypemodel(int& type, int& model) = 0;
  virtual void SETservotypemodel(int type, int model) = 0;
  virtual ControllerProtocol& protocol() = 0;  // for the steps of a request

  // Offered by some controllers only.
  virtual int DoServoReinit(bool /* check_type */) { return kErrNotOffered; }
  virtual int DoTormexCmd(std::string_view /* command */) { return kErrNotOffered; }
};

MachineController& brand_controller();

MachineController& controller();  // defined in each program's wiring.cpp

}  // namespace qt7
