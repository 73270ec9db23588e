// A controller that is another one in everything that a test does not override.
#pragma once

#include "qt7/link/machine_controller.h"

namespace qt7 {

class ForwardingController : public MachineController {
 public:
  MachineController* inner = &brand_controller();

  int FpxValTalk(ControllerCode code) override { return inner->FpxValTalk(code); }
  int GetNewCounter(double out[9]) override { return inner->GetNewCounter(out); }
  int CheckPoints(int hits, int seconds) override { return inner->CheckPoints(hits, seconds); }
  int CheckCtllinkError() override { return inner->CheckCtllinkError(); }
  int CanDoDCC(char ability) override { return inner->CanDoDCC(ability); }
  int GetMachineInfo(char ability) override { return inner->GetMachineInfo(ability); }
  bool IsTTP() override { return inner->IsTTP(); }
  bool FlyCapable() override { return inner->FlyCapable(); }
  int servo_kind() override { return inner->servo_kind(); }
  double GETservovalue(int index) override { return inner->GETservovalue(index); }
  void SETservovalue(int index, double value) override {
    return inner->SETservovalue(index, value);
  }
  int GETservotypemodel(int& type, int& model) override {
    return inner->GETservotypemodel(type, model);
  }
  void SETservotypemodel(int type, int model) override {
    return inner->SETservotypemodel(type, model);
  }
  ControllerProtocol& protocol() override { return inner->protocol(); }
};

}  // namespace qt7
