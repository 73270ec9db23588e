#include "qt7/ipc/processes/system_sleep.h"

#include <chrono>
#include <thread>

#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"

namespace qt7 {

int SystemSleep(const char* caller, int seconds, bool always) {
  if (learning() && !always) return 0;
  for (int second = 0;; ++second) {
    if (const int action = the_station().CheckForAction(caller)) return action;
    if (second >= seconds) return 0;
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
}

}  // namespace qt7
