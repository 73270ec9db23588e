// How a tip's table of effective diameters is made from the hits of its qualification.
#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"

namespace qt7 {
namespace {

constexpr int kRings = 3, kSectors = 8;
constexpr double kNoDirection = -999999;

struct Mean {
  double sum = 0;
  int count = 0;
  void add(double value) {
    sum += value;
    ++count;
  }
  double value_or(double none) const { return count > 0 ? sum / count : none; }
};

int ring_of(const Vec3& u) {  // -1: the pole
  const double height = std::fabs(u[2]);
  return height > D_SIN75 ? -1 : height > D_SIN45 ? 0 : height > D_SIN15 ? 1 : 2;
}

int sector_of(const Vec3& u) {
  const double across = std::hypot(u[0], u[1]), x = u[0] / across, y = u[1] / across;
  if (x > D_SIN67P5) return 0;
  if (y > D_SIN67P5) return 2;
  if (x < -D_SIN67P5) return 4;
  if (y < -D_SIN67P5) return 6;
  if (y > 0) return x > 0 ? 1 : 3;
  return x < 0 ? 5 : 7;
}

// The first hit is the pole's, which wasn't corrected for the tip's offset.
int place_of(std::span<const SetPoint> hits, std::size_t i, const TipRecord& tip, Vec3& place) {
  place = hits[i].xyz;
  if (i > 0) return kOk;
  return the_station().dovolcomp(hits[i].xyz, 0, tip.xyz, 0, place.v);
}

}  // namespace

int tip_DoVC(std::span<const SetPoint> hits, const FeatureRec& sphere) {
  TipRecord tip = cv()->tip.data;
  const double reference_radius = cv()->tip.refsphdia / 2;
  Mean pole, cells[kRings][kSectors];
  for (std::size_t i = 0; i < hits.size(); ++i) {
    if (hits[i].ijk[0] == kNoDirection) continue;
    Vec3 place;
    if (const int bad = place_of(hits, i, tip, place); bad < 0) return bad;
    const Vec3 from_centre = place - Vec3(sphere.xyz);
    const double distance = length(from_centre), radius = distance - reference_radius;
    const Vec3 u = (1 / distance) * spin_back(tip.spmat, from_centre);
    const int ring = ring_of(u), sector = ring < 0 ? 0 : sector_of(u);
    (ring < 0 ? pole : cells[ring][sector]).add(radius);
    lprintf(trace::kTip, " %2d) phi = %d; theta = %d; temp = %lf\n", static_cast<int>(i), ring,
            sector, radius);
  }

  lprintf(trace::kTip, " #poles = %d\n", pole.count);
  const auto ratio = [&tip](const Mean& radii) { return 2 * radii.value_or(0) / tip.prbdia; };
  Mean first_ring;
  for (int ring = 0; ring < kRings; ++ring) {
    Mean measured;
    for (int sector = 0; sector < kSectors; ++sector) {
      const Mean& cell = cells[ring][sector];
      lprintf(trace::kTip, " number[%d][%d] = %d\n", ring, sector, cell.count);
      if (cell.count > 0) measured.add(ratio(cell));
    }
    for (int sector = 0; sector < kSectors; ++sector) {
      const Mean& cell = cells[ring][sector];
      tip.vctable[ring][sector] = cell.count > 0 ? ratio(cell) : measured.value_or(1);
      if (cell.count == 0)
        lprintf(trace::kTip, " number[%d][%d] == 0 -> COMPUTE FAKE %lf\n", ring, sector,
                tip.vctable[ring][sector]);
    }
    if (ring == 0) first_ring = measured;
  }
  tip.vcpole = pole.count > 0 ? ratio(pole) : first_ring.value_or(1);
  cv()->tip.data = tip;
  return kOk;
}

}  // namespace qt7
