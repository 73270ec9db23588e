#include "qt7/ownlink/profiles.h"

#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller_request.h"

namespace qt7::own {
namespace {

enum Register { kR, kP, kG, kId };
constexpr int32_t kFirstRegister = 0x30;
constexpr int32_t kIgnoresProbe = 0x10;

// What a move does when the probe triggers. A touch always needs the signal, or the probe would be
// driven into the part.
int32_t at_trigger(int profile) {
  const bool off = vtalk.probe_state[kMoveProfile] == kIgnoresProbe && profile != kTouchProfile;
  return off ? kIgnoresProbe : vtalk.motion[profile].registers[kR];
}

}  // namespace

int32_t register_id(Profile profile) { return vtalk.motion[profile].registers[kId]; }

void add_motion(Node& node, int32_t acceleration, int32_t speed, int profile) {
  const int32_t* registers = vtalk.motion[profile].registers;
  node.add({{'Q', acceleration}, {'V', speed}, {'R', at_trigger(profile)}, {'P', registers[kP]}});
}

int send_defaults() {
  for (int profile = 0; profile < std::ssize(vtalk.motion); ++profile) {
    const MotionSet& set = vtalk.motion[profile];
    Node node(kSetting, {{'S', kFirstRegister + set.registers[kId]}, {'G', set.registers[kG]}});
    add_motion(node, set.acceleration, set.speed, profile);
    if (const int error = node.queue()) return error;
  }
  cv()->acceleration = vtalk.motion[kMoveProfile].acceleration;
  cv()->probing_speed = vtalk.motion[kTouchProfile].speed;
  cv()->move_speed = vtalk.motion[kMoveProfile].speed;
  return 0;
}

}  // namespace qt7::own
