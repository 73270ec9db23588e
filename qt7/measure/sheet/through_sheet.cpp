#include "qt7/measure/sheet/through_sheet.h"

#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/measure/sheet/sheet_state.h"

namespace qt7 {

int through_sheet(const Vec3& in, const Vec3& out, const std::function<int()>& touches) {
  const Vec3 lowered = below_sheet();
  // On a slanting shaft the ball ends up under the sheet's metal: it must go along the shaft.
  const bool slanting = length(cross(lowered, in_machine({0, 0, 1}, false))) > D_EN03;
  if (const int error = free_move_above(in, sm.SamplePts > 0)) return error;
  if (slanting)
    if (const int error = request_at(in, CCFREEMOVE)) return error;
  move_frame(lowered);
  if (const int error = request_at(in, slanting ? CCFREEMOVE : CCFIRSTPREHIT)) return error;
  if (const int error = touches()) return error;
  if (!slanting) return kOk;
  if (const int error = request_at(out, CCFREEMOVE)) return error;
  move_frame(-lowered);
  return request_at(out, CCFREEMOVE);
}

}  // namespace qt7
