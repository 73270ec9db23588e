// The MERGE commands: files, features and tips of other stations, through the network monitor.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/fixed_text.h"
#include "qt7/geometry/peers.h"

namespace qt7 {

void register_merge_handlers();

// Tells the other stations of an error here, and waits until all have dealt with it.
[[nodiscard]] int MergeErrorStart(const char* caller, int code);
[[nodiscard]] int MergeErrorSync(const char* caller);

class PeerStations : public Peers {
 public:
  int LoadNetwatch() override;
  void UnloadNetwatch() override;
  void merge_init(char kind) override;
  int MergeAlign(bool write) override;
  int MergeNodeRemote() override;
};

enum MonitorCode : int32_t {
  kMonitorUp = 70,
  kMergeRequest = 72,
  kMergeAnswer = 73,
  kStartMonitor = 74,
  kStopMonitor = 75
};

// The data area of a request and of its answer.
struct MergeRequest {
  enum Command : int32_t {
    kGetFile = 1,
    kSendFile,
    kSynchronise,
    kErrorStart,
    kErrorSynchronise,
    kAfterReset,
    kAfterCleanUp,
    kErrorSynchronised = 105
  };
  int32_t command = 0;
  int32_t local_station = 0, remote_station = 0;
  int32_t tag = 0;
  int32_t error = 0;
  int32_t result = 0;  // on the other station
  FixedText<60> local_name, remote_name;
  FixedText<28> feature;
};
static_assert(sizeof(MergeRequest) == 172 && offsetof(MergeRequest, local_name) == 24);

}  // namespace qt7
