// Keys of the queues, segments and semaphore sets. Each is made from a key file of the system's
// tree, so every tree has its own, and systems run side by side.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace qt7 {

inline constexpr std::string_view kServerKeyFile = "/usr/bin/MSGSRV";
inline constexpr std::string_view kCompensationKeyFile = "/usr/bin/THERMCOMP_FTOK1";
inline constexpr std::string_view kErrorTableKeyFile = "/usr/bin/SHM_COMP1";

// The shared segments of an instance, in the order of its key set.
enum InstanceSegment { kStatusPart, kRingPart, kHitPart, kCellPart, kInstanceSegments };
struct SegmentRow {
  const char* segment_name;
  const char* semaphore_name;
  int32_t size;
};
inline constexpr SegmentRow kSegmentRows[kInstanceSegments] = {
    {"SHM_MAIN", "SEM_MAIN", 1552},
    {"SHM_RING", "SEM_RING", 27632},
    {"SHM_POINT", "SEM_POINT", 23072},
    {"SHM_XPROC", "SEM_XPROC", 1540},
};
inline constexpr const char* kControllerQueueName = "CTLLINKXDVL";

// The key file of a named object of the instance in a slot: "/usr/bin/SHM_MAIN1".
std::string instance_key_file(std::string_view name, int slot);

// -1 when the key file is missing. Never 0, which would make a new private object at every call.
int32_t ipc_key(std::string_view key_file);

}  // namespace qt7
