// Runs that begin while a program is learned or appended to, and that lead back to learning by way
// of the append screen.
#pragma once
#include "qt7/screens/run/run_record.h"

namespace qt7 {

void a_entry(RunRequest& request);  // brings the execute window up and queues the loop
void a_loop(RunRequest& request);

// Learning goes on behind the current level's last command. After an error nothing has changed.
[[nodiscard]] int ContinueLearn();

}  // namespace qt7
