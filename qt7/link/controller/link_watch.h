// The port and link processes as the measuring program keeps them. When one dies, or the line is
// hung up, the machine is held and the program meets a servo error. The next request that needs the
// machine starts them again.
#pragma once
#include <string_view>

#include "qt7/link/controller_request.h"

namespace qt7 {

enum LinkServoError : int {
  kDamagedReply = 76,
  kLinkLost = 77,
  kLineBlocked = 78,
  kDrivenInPause = 79,
  kLineTaken = 80,
};

// The port process starts the link process. False, and errno, when it can't be started.
[[nodiscard]] bool start_port_process(std::string_view name);
void end_link_processes();  // the machine is held

// Leaves the error where the link process leaves its own. Cheap enough for every wait.
void watch_link();
bool link_is_lost();
[[nodiscard]] int lost_link_error();
[[nodiscard]] int restore_link_for(ControllerCode request);
void allow_link_restart();  // once the controller's start has succeeded
void try_link_again();      // the operator goes on: the next request needn't wait for its time
void reset_link_watch();

// Whatever was queued may have been dropped: the controller is told its settings again before the
// next move.
void settings_may_be_lost();
[[nodiscard]] int repeat_lost_settings();
bool& probe_is_owed();  // it was off for a move that failed, and isn't known to be on again

}  // namespace qt7
