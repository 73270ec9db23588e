// What the system tells about other processes.
#pragma once
#include <string>
#include <vector>

namespace qt7 {

enum class Activity { kRuns, kStopped, kEnded };  // stopped: by a signal, not by a debugger
Activity activity_of(int pid);
std::string name_of_process(int pid);
std::vector<int> descendants_of(int pid);  // parents before their children

// Asks it to end, and kills it when it hasn't within the limit. True for a child that has
// ended by itself with status 0.
bool end_process(int pid, int limit_ms);

}  // namespace qt7
