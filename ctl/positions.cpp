#include "ctl/positions.h"

#include <cmath>
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/comp_client.h"

namespace qt7::ctl {

void RotaryTable::turn_to(double angle) {
  if (cv()->table_alignment.state != 1 || angle == angle_) return;
  m_getrotmat(angle, 2, rotation_);
  angle_ = angle;
}

void RotaryTable::point_to_part(double point[3]) const {
  a_raw2trans(true, cv()->table_alignment, rotation_, point);
}

void RotaryTable::direction_to_part(double direction[3]) const {
  a_mach2part(direction, false, cv()->head_alignment, direction);
  a_raw2trans(false, cv()->table_alignment, rotation_, direction);
}

int correct_position(const Reading& reading, const double tip_offset[3], RotaryTable& table,
                     PositionRecord& out) {
  double corrected[3], angle;
  if (const int error =
          dovolcomp(reading.xyz, reading.table_angle, tip_offset, 0, corrected, angle))
    return error;
  table.turn_to(angle);
  (Vec3(corrected) + offset_in_force(tip_offset)).copy_to(out.xyz);
  table.point_to_part(out.xyz);
  out.table_angle = angle;
  for (int i = 0; i < 2; ++i) out.wrist[i] = reading.wrist[i];
  return 0;
}

void show_position(const PositionRecord& position) {
  StatusSegment& s = *cv();
  for (int i = 0; i < 3; ++i) {
    s.counter_xyz[i] = position.xyz[i];
    s.counter_ijk[i] = position.ijk[i];
  }
  s.counter_table = position.table_angle;
  s.counter_a = position.wrist[0];
  s.counter_b = position.wrist[1];
}

namespace {

int store(const PositionRecord& position, const double direction[3], int32_t tip_address,
          int16_t diameter_selector) {
  SetPoint hit;
  for (int i = 0; i < 3; ++i) {
    hit.xyz[i] = position.xyz[i];
    hit.ijk[i] = direction[i];
  }
  hit.table_angle = position.table_angle;
  hit.tip_address = tip_address;
  hit.diameter_selector = diameter_selector;
  return PutPoint(hit);
}

}  // namespace

int store_touch(const PositionRecord& position, const RingSlot& command) {
  return store(position, command.ijk, command.tip_address, command.diameter_selector);
}

int store_hand_hit(const PositionRecord& position, int16_t diameter_selector) {
  return store(position, position.ijk, cv()->tip.data.rbyteoffset, diameter_selector);
}

void ScanFilter::start() {
  double spacing[3] = {};
  if (FILE* file = open_scratch("/u/tmp/SCANRATEFILE", "r")) {
    if (fread(spacing, sizeof spacing, 1, file) != 1) spacing[0] = spacing[1] = spacing[2] = 0;
    fclose(file);
  }
  start(spacing[0], spacing[1], spacing[2]);
}

void ScanFilter::start(double dx, double dy, double dz) {
  spacing_[0] = dx, spacing_[1] = dy, spacing_[2] = dz;
  last_[0] = last_[1] = last_[2] = 0;
}

bool ScanFilter::AddScanPoint(const double point[3]) {
  double moved[3];
  for (int i = 0; i < 3; ++i) moved[i] = std::abs(point[i] - last_[i]);
  // A negative spacing is one along the way, whatever its direction.
  const bool far_enough = spacing_[0] < 0 ? m_vectleng(moved) >= -spacing_[0]
                                          : moved[0] >= spacing_[0] || moved[1] >= spacing_[1] ||
                                                moved[2] >= spacing_[2];
  if (far_enough)
    for (int i = 0; i < 3; ++i) last_[i] = point[i];
  return far_enough;
}

}  // namespace qt7::ctl
