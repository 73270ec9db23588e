#include "sim/machine/controllers/program_state.h"

#include <algorithm>

#include "qt7/ipc/keys.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/segments.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::sim {
namespace {

// Null while no program runs. It stays attached until the next program has another one: attaching
// costs more than the rest of a move.
template <typename Area>
const Area* look_at(InstanceSegment part) {
  static int attached = -1;
  static const void* area = nullptr;
  const int32_t key = ipc_key(instance_key_file(kSegmentRows[part].segment_name, 0));
  const int segment = key == -1 ? -1 : GetShm(sizeof(Area), key);
  if (segment != attached) {
    if (area) ShmDetach(area);
    area = segment < 0 ? nullptr : ShmAttach(segment);
    attached = segment;
  }
  return static_cast<const Area*>(area);
}

}  // namespace

double program_ball() {
  const auto* status = look_at<StatusSegment>(kStatusPart);
  return status ? status->tip.data.prbdia : 0;
}

bool line_aims_at_surface(std::string_view line) {
  const auto* ring = look_at<RingBuffer>(kRingPart);
  if (!ring) return false;
  const int next = std::clamp(ring->read_index, 0, kRingSlots);
  for (int back = 1; back <= kRingSlots; ++back) {
    const RingSlot& slot = ring->slots[(next + kRingSlots - back) % kRingSlots];
    if (slot.text.view().starts_with(line)) return slot.aims_at_surface;
  }
  return false;
}

}  // namespace qt7::sim
