#include "qt7/foundation/wait/wait_rest.h"

#include <poll.h>

#include <algorithm>
#include <iterator>

namespace qt7 {
namespace {

int watched = -1;

}  // namespace

void end_rests_by(int descriptor) { watched = descriptor; }

void rest_after(int quiet_turns) {
  constexpr int kRests_ms[] = {1, 1, 3, 8, 20};
  pollfd input = {watched, POLLIN, 0};
  poll(&input, 1, kRests_ms[std::clamp<int>(quiet_turns, 1, std::size(kRests_ms)) - 1]);
  if (input.revents & POLLNVAL) watched = -1;
}

}  // namespace qt7
