// What the parts of the controller link share.
#pragma once
#include <array>
#include <cstdint>

#include "qt7/ipc/serial_ports.h"

namespace qt7 {

struct LinkState {
  double writemach[3] = {};    // target of the last queued move, in machine coordinates
  double readmach[3] = {};     // the position last read, in table coordinates
  bool stopped_short = false;  // of writemach: the last move was a touch or a scan

  bool ask_table = false;      // the next read asks for the commanded position
  double commanded_table = 0;  // degrees
  double center[3] = {};       // of the next circular move, in table coordinates
  bool center_needed = true;
  std::array<double, 3> sent_center = {1.0 / 3, 1.0 / 3, 1.0 / 3};
  int contact_pause_ms = 0;

  bool initialising = false;
  bool started = false;  // the one-time part of the start
  bool taking_error = false;
  int purges = 0;              // so far
  bool leaves_errors = false;  // in the link, for the next request
  bool flying = false, can_fly = false;
  bool moved_all = false;  // wrist and axes at once, which must be off for every other move

  int servo_kind = kVarel;
  int servo_type = 0, servo_model = 0;
  bool engaged = false;                    // the drives
  bool homing_in_doubt = false;            // the link was lost, or the controller wants to be homed
  std::array<double, 52> parameters = {};  // 0: how many there are
};
extern LinkState link_state;

}  // namespace qt7
