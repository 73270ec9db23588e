// From what the controller reports to corrected positions, hits and the live values of the status
// segment.
#pragma once
#include "qt7/ipc/messages/controller_message.h"
#include "qt7/ipc/segments/ring_buffer.h"

namespace qt7::ctl {

// As read from a line of the controller.
struct Reading {
  double xyz[3] = {};
  double table_angle = 0;
  double wrist[2] = {};
};

// Turns positions with the rotary table.
class RotaryTable {
 public:
  void turn_to(double angle);
  void forget_angle() { angle_ = kNoAngle; }  // the next position turns it anew
  void point_to_part(double point[3]) const;
  void direction_to_part(double direction[3]) const;

 private:
  static constexpr double kNoAngle = -999.999;
  double angle_ = kNoAngle;
  double rotation_[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
};

// Corrects the position for the machine's errors and moves it from the machine's reference point to
// the probe's ball. 0 or kErrCompensation, which leaves out as it was.
[[nodiscard]] int correct_position(const Reading& reading, const double tip_offset[3],
                                   RotaryTable& table, PositionRecord& out);

void show_position(const PositionRecord& position);  // in the status segment

// A hit that answers a touch command carries what was stored with that command; one by hand the tip
// in use. 0, or why the hit is lost.
[[nodiscard]] int store_touch(const PositionRecord& position, const RingSlot& command);
[[nodiscard]] int store_hand_hit(const PositionRecord& position, int16_t diameter_selector);

// Which points of a manual scan are kept, by the spacing that the measuring program wrote.
class ScanFilter {
 public:
  void start();
  void start(double dx, double dy, double dz);
  bool AddScanPoint(const double point[3]);

 private:
  double spacing_[3] = {};
  double last_[3] = {};
};

}  // namespace qt7::ctl
