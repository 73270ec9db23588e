// A machine for tests of the measuring commands: it notes what it is asked for, and every touch
// gives a hit on its target.
#pragma once
#include <algorithm>
#include <vector>

#include "qt7/foundation/log.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller_request.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_done.h"
#include "tests/interpreter/running_program.h"
#include "tests/support/fakes.h"

namespace qt7::test {

struct Request {
  int code;
  Vec3 target, direction;
  double approach;
};

class SimulatedMachine : public RunningProgram {
 protected:
  SimulatedMachine() {
    XdvName = 0x2;
    vtalk = {};
    tip_init();
    tip_diameter(4);
    StdAlignInit();
    register_measuring_handlers();
    Misc = {};
    Misc.refpl = StandList[0];
    link_state.engaged = true;
    cv()->tip.data.probetype = 1;  // touch-trigger
    fakes().fpxvaltalk = [this](int code) { return serve(code); };
  }
  ~SimulatedMachine() override { XdvName = 0; }

  int serve(int code) {
    if (static_cast<int>(requests.size()) == fails_at) return -128;
    requests.push_back({code, vtalk.xyz, vtalk.ijk, vtalk.prehit});
    if (code == CCREADCOUNTER) position.copy_to(vtalk.xyz);
    if (code != CCMEASMOVE && code != CCMEASMOVECIRC) return 0;
    SetPoint hit;
    std::copy_n(vtalk.xyz, 3, hit.xyz);
    std::copy_n(vtalk.ijk, 3, hit.ijk);
    hit.tip_address = cv()->tip.data.rbyteoffset;
    return PutPoint(hit);
  }

  // A command with all its hits, fitted and stored.
  int measure(const std::string& line) {
    if (const int error = run(line)) return error;
    return complete_feature(co);
  }

  std::vector<Vec3> hits() const {
    std::vector<Vec3> result;
    for (int i = 0; i < NumberToBeReadPB(); ++i) result.emplace_back(GetPointAddr()[i].xyz);
    return result;
  }
  int count(int code) const {
    return static_cast<int>(std::ranges::count(requests, code, &Request::code));
  }

  Vec3 position{0, 0, 100};
  std::vector<Request> requests;
  int fails_at = -1;  // request that fails, counted from 0
};

}  // namespace qt7::test
