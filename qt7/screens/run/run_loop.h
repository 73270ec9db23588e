// Runs the steps of a request, and keeps the run alive through errors with what the operator
// chooses.
#pragma once
#include <cstdint>

#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/screens/run/run_record.h"

namespace qt7 {

struct Co;

void x_loop(RunRequest& request);  // a run that ends idle, or in a scan's acquisition
int do_loop(RunRequest& request);  // 0, or kErrAborted when the operator gave up

// Carries out one action. While scan_check is set, a negative one is offered to the scan's own
// recovery first.
int x_process_action(const char* name, int action, bool& scan_check);
int x_process_acq(int option, bool& scan_check);
int x_do(const char* name, int process);  // RunStep bits

int x_beginoffset();  // the current level begins at its first command; 0 or kErrFatal
int SubLevelInc();    // a program level was entered

// Opens the argument screen for a command that asked for arguments with this result.
int append_argument(const Co& co, int result);

// What the loops share.
void begin_level();
void end_run(const char* name, int result);  // the program becomes idle

// While it lives, the operator shell can end the run, whether that executes or waits for the
// operator. Commands and screens are then left in order, and only afterwards the program becomes
// idle and closes its files.
class Termination {
 public:
  Termination();
  ~Termination();
  Termination(const Termination&) = delete;

 private:
  AbortableWork work_;
  AbortableWork* outer_;
};
bool terminate_run();  // at the request of the operator shell; false when no program runs

}  // namespace qt7
