#include "qt7/ipc/processes/doorbell.h"

#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <ctime>

#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

// One count of rings serves both; a bit says who is meant.
int32_t& rings() { return cv()->doorbell; }

void futex(int operation, int32_t value, const timespec* until, ControllerParty party) {
  const int kept = errno;
  syscall(SYS_futex, &rings(), operation, value, until, nullptr, 1 << party);
  errno = kept;
}

}  // namespace

void ring_doorbell(ControllerParty party) {
  ++std::atomic_ref(rings());
  futex(FUTEX_WAKE_BITSET, INT32_MAX, nullptr, party);
}

Doorbell::Doorbell(ControllerParty party) : party_(party), rings_heard_(std::atomic_ref(rings())) {}

void Doorbell::wait(std::chrono::milliseconds limit) {
  using namespace std::chrono;
  const nanoseconds end = (steady_clock::now() + limit).time_since_epoch();
  const timespec until = {end / seconds(1), (end % seconds(1)).count()};
  futex(FUTEX_WAIT_BITSET, rings_heard_, &until, party_);
  rings_heard_ = std::atomic_ref(rings());
}

}  // namespace qt7
