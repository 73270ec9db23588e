// What the controller link is for the folders below it.
#pragma once

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/foundation/wait/wait_server.h"
#include "qt7/geometry/tips/tip_machine.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/link/frame.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/comp_client.h"
#include "qt7/link/server/events.h"

namespace qt7 {

// A running instance, with its server.
class ServedStation : public Station {
 public:
  int InitSys() override { return qt7::InitSys(XdvName); }
  void CloseDalvo() override { qt7::CloseDalvo(); }
  void MessageState(bool on) override { qt7::MessageState(on); }
  int CheckForAction(const char* caller) override { return qt7::CheckForAction(caller); }
  void SetCanDoAPause(bool allowed) override { qt7::SetCanDoAPause(allowed); }
  int CheckCtllinkError() override { return qt7::CheckCtllinkError(); }
  int GetAttachedCompData() override { return qt7::GetAttachedCompData(); }
  int InitCompData() override { return qt7::InitCompData(); }
  void KillComp() override { qt7::KillComp(); }
  void comp_force(int on) override { qt7::comp_force(on); }
  int comp_offsets(double offsets[3]) override { return qt7::comp_offsets(offsets); }
  int dovolcomp(const double point[3], double table_angle, const double probe_offset[3],
                int towards_machine, double corrected[3]) override {
    double angle;
    return qt7::dovolcomp(point, table_angle, probe_offset, towards_machine, corrected, angle);
  }
  int dovoloffset(const double a[3], const double b[3], double offset[3]) override {
    return qt7::dovoloffset(a, b, offset);
  }
};

// Nobody interrupts, no position needs correcting, and no link reports errors.
class QuietStation : public Station {
 public:
  int InitSys() override { return kOk; }
  void CloseDalvo() override {}
  void MessageState(bool) override {}
  int CheckForAction(const char*) override { return kOk; }
  void SetCanDoAPause(bool) override {}
  int CheckCtllinkError() override { return kOk; }
  int GetAttachedCompData() override { return kOk; }
  int InitCompData() override { return kOk; }
  void KillComp() override {}
  void comp_force(int) override {}
  int comp_offsets(double*) override { return kOk; }
  int dovolcomp(const double point[3], double, const double*, int, double corrected[3]) override {
    for (int i = 0; i < 3; ++i) corrected[i] = point[i];
    return kOk;
  }
  int dovoloffset(const double a[3], const double b[3], double offset[3]) override {
    for (int i = 0; i < 3; ++i) offset[i] = a[i] - b[i];
    return kOk;
  }
};

// A desk without other processes.
class LoneStation : public QuietStation {
 public:
  int CheckCtllinkError() override { return qt7::CheckCtllinkError(); }
};

// The frame's events, and those of server and jog box.
class InstanceEvents : public WaitServer {
 public:
  bool serve_once(int result, bool polling) override {
    if (the_frame().ServeDisplay()) return true;
    CheckForMsgEv(result, polling);
    if (polling || !wait_has_ended()) the_frame().ServeIdleTurn(polling);
    return false;
  }
};

class ControlledMachine : public TipMachine {
 public:
  int wrist_in_use() override { return GetMachineInfo('W'); }
  int allow_wrist_move(const Co& angles, int skip) override {
    return OkayToDoDCC(kWristMoveQuestion, angles, 0, skip);
  }
  int move_wrist() override { return fpxvaltalk(CCMOVEWRIST); }
};

}  // namespace qt7
