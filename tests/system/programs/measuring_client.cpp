// Plays the measuring program: opens the instance, loads the compensation, and follows the
// operator's requests without windows. Learn requests end a run.
#include <cstdio>
#include <cstdlib>

#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/foundation/wiring.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/link_roles.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/comp_client.h"
#include "qt7/link/server/events.h"

namespace {

void be_idle() {
  qt7::cv()->LearnMode = qt7::kIdleMode;
  qt7::SetCheckForMsg("idle", qt7::kPassThrough);
  qt7::SendStatus("idle", qt7::kIsIdle, qt7::kPlainStatus);
}

void leave(int status) {
  qt7::CloseDalvo();
  qt7::KillComp();
  std::exit(status);
}

class Modes : public qt7::NoFrame {
  void qt7_terminate() override { be_idle(); }
  void qt7_kill() override { leave(0); }
};

}  // namespace

namespace qt7 {

Operator& the_operator() { return only<NoOperator>(); }
Frame& the_frame() { return only<Modes>(); }
Station& the_station() { return only<ServedStation>(); }

}  // namespace qt7

int main(int argc, char** argv) {
  using namespace qt7;
  XdvName = argc > 1 ? std::atoi(argv[1]) : 2;
  if (const int error = the_station().InitSys()) {
    std::fprintf(stderr, "measuring_client: InitSys %d\n", error);
    return 1;
  }
  if (GetAttachedCompData() || InitCompData()) leave(1);
  MessageState(true);
  be_idle();
  return WaitLoop("main", false) != 0;
}
