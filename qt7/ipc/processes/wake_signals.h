// Signals that a service process takes note of between two messages.
#pragma once

namespace qt7 {

// From now on the signal ends a wait that has no limit, and the process goes on.
void catch_signal(int signal);
bool take_signal(int signal);  // whether it came since the last call

}  // namespace qt7
