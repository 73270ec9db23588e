// The alignment of the model, which follows that of the part. Each change fits the view anew, and
// so may answer with the operator's stop.
#pragma once
#include <string_view>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7::cad {

// In stored coordinates. The first letter of `axes` runs along the direction, laid into the plane
// of the normal; the third along the normal.
[[nodiscard]] int CadAlignDraw(const Vec3& normal, const Vec3& direction, const Vec3& origin,
                               std::string_view axes);

[[nodiscard]] int CadAlignSave(std::string_view file, std::string_view name);
[[nodiscard]] int CadAlignRecall(std::string_view file, std::string_view name);
[[nodiscard]] int CadAlignState(bool on);
[[nodiscard]] int CadAlignTranslate(const Vec3& displayed_mm);
[[nodiscard]] int CadAlignRotate(double degrees, const FeatureRec& axis);

}  // namespace qt7::cad
