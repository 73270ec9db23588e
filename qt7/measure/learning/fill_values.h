// Writing what was measured into the arguments that the operator has left empty. What he has typed
// is never overwritten. Points and directions come in machine coordinates.
#pragma once
#include <span>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/program/program_number.h"
#include "qt7/store/records.h"

namespace qt7 {

bool all_given(const Co& co, int first, int count);
bool has_direction(const Co& co, int first);  // three given arguments that aren't all 0

// units: UnitKind of the values, which are the system's.
[[nodiscard]] int FillDoubleCo(Co& co, int first, std::span<const double> values, int units,
                               NumberText write = configured_number);

CoArg& put_text(Co& co, int slot, std::string_view text);  // in place of what stood there

[[nodiscard]] int BuildGXYZCo(Co& co, int first, const Vec3& point);
[[nodiscard]] int BuildIJKCo(Co& co, int first, const Vec3& direction);  // zeros count as empty
[[nodiscard]] int BuildGTZeroCo(Co& co, int slot, double length);        // so does a 0 here
[[nodiscard]] int fill_arc(Co& co, int first, const ArcAngles& arc);     // both, or none
// Width and length of a slot that was fitted.
[[nodiscard]] int fill_slot_size(Co& co, int first, const FeatureRec& slot);

bool has_plane_side(const Co& co);  // it isn't left to be learned
// The axis of the part that is nearest to a plane's normal, in part coordinates.
void BuildPlaneIJKCo(Co& co, const Vec3& normal);

// The command's side must be that from which the feature was touched. While learning it becomes
// that one, since it was only proposed.
[[nodiscard]] int CheckIDOD(int32_t id, Co& co, int slot);

}  // namespace qt7
