// What the touches that show a feature tell beside its size: the plane in which it lies, and how
// far round it they went. Machine coordinates.
#pragma once
#include <optional>
#include <span>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/records.h"

namespace qt7 {

// The plane in which they lie, and the pushes with them: the work plane, else the best of the
// part's own, within 20 degrees. Null when none is. along: a further way in that plane, or zero.
const FeatureRec* plane_of_touches(std::span<const SetPoint> touches, const Vec3& along = {});

// For a circle or line that was touched by hand, that plane becomes the work plane. Whether it was
// another one.
bool follow_touches(int32_t code, std::span<const SetPoint> touches);

// From where to where they lie on a feature about this axis, when that is clearly less than half of
// it. Angles as the patterns count them, in whole degrees.
std::optional<ArcAngles> touched_arc(std::span<const SetPoint> touches, const Vec3& centre,
                                     const Vec3& axis);
// Likewise from the pole of a ball towards its equator.
std::optional<ArcAngles> touched_cap(std::span<const SetPoint> touches, const Vec3& centre,
                                     const Vec3& pole);

}  // namespace qt7
