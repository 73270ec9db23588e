// A controller that is the brand's in everything that a test does not override.
#pragma once

#include "qt7/link/machine_controller.h"

namespace qt7 {

class ForwardingController : public MachineController {
 public:
  int FpxValTalk(ControllerCode code) override { return brand.FpxValTalk(code); }
  int GetNewCounter(double out[9]) override { return brand.GetNewCounter(out); }
  int CheckPoints(int hits, int seconds) override { return brand.CheckPoints(hits, seconds); }
  int CheckCtllinkError() override { return brand.CheckCtllinkError(); }
  int CanDoDCC(char ability) override { return brand.CanDoDCC(ability); }
  int GetMachineInfo(char ability) override { return brand.GetMachineInfo(ability); }
  bool IsTTP() override { return brand.IsTTP(); }
  bool FlyCapable() override { return brand.FlyCapable(); }
  int servo_kind() override { return brand.servo_kind(); }
  double GETservovalue(int index) override { return brand.GETservovalue(index); }
  void SETservovalue(int index, double value) override { return brand.SETservovalue(index, value); }
  int GETservotypemodel(int& type, int& model) override {
    return brand.GETservotypemodel(type, model);
  }
  void SETservotypemodel(int type, int model) override {
    return brand.SETservotypemodel(type, model);
  }
  ControllerProtocol& protocol() override { return brand.protocol(); }

 protected:
  MachineController& brand = brand_controller();
};

}  // namespace qt7
