// Waiting that lets operator and server act.
#pragma once

namespace qt7 {

// Looks for requests at least once and then every second; the first that isn't 0 ends the wait and
// is the result. In learn mode nothing waits unless always is set.
int SystemSleep(const char* caller, int seconds, bool always);

}  // namespace qt7
