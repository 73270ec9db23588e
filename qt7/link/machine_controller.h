// What each kind of machine controller does in its own way. The program's main chooses the one that
// is used.
#pragma once

namespace qt7 {

class ControllerProtocol;

class MachineController {
 public:
  virtual ~MachineController() = default;

  virtual int FpxValTalk(int code) = 0;  // serves one request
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
};

MachineController& brand_controller();

MachineController& controller();  // the one in use; at first the brand's
void use_controller(MachineController& controller);

}  // namespace qt7
