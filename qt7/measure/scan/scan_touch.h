// One point of a scan that the program steers: approached, touched, and written into the scan.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

inline constexpr uint32_t kScanTrace = 0x8000000;

// What a target is known to be. One that was typed or constructed may lie on the surface, a ball's
// radius ahead of where the ball's centre comes to rest.
enum class Target { kBallCentre, kMaybeSurface };

// The touches of one scan. The controller has its usual distances again when the object goes.
class ScanProbe {
 public:
  ScanProbe();
  ~ScanProbe();
  ScanProbe(const ScanProbe&) = delete;
  ScanProbe& operator=(const ScanProbe&) = delete;

  [[nodiscard]] int TakeContourPoint(const Vec3& target, const Vec3& direction, Target kind,
                                     SetPoint& measured);
  [[nodiscard]] int WriteContourPoint(const SetPoint& measured, std::string_view caller);
  // An error that came together with the last hit. That point counts; the scan stops behind it.
  int pending_error() const { return pending_error_; }

 private:
  int keep_distance_for(Target kind);

  const double approach_, retract_;
  const int retract_mode_;
  Target distances_ = Target::kBallCentre;
  int pending_error_ = 0;
};

void trace_in_scan(const char* name, const Vec3& vector);

}  // namespace qt7
