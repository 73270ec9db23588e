#include "qt7/measure/features/typed_point.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/machine.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

int evaluate(std::span<const std::string> texts, std::size_t first, Vec3& vector) {
  for (int i = 0; i < 3; ++i)
    if (const int error = expr(texts[first + i], vector[i])) return error;
  return kOk;
}

}  // namespace

int PutUserPoint(std::span<const std::string> texts, const std::string& ball_diameter) {
  if (texts.size() < 6) return kErrBadRequest;
  if (learning())
    if (const int error = WriteNSetPoint(1)) return error;
  Vec3 point, direction;
  if (const int error = evaluate(texts, 0, point)) return error;
  if (const int error = evaluate(texts, 3, direction)) return error;
  const AlignRec& part = cv()->part_alignment;
  for (int i = 0; i < 3; ++i) SystemAxis(kLength, point[i]);
  a_part2mach(point.v, true, part, point.v);
  if (normalise(direction) == kOk) {
    a_part2mach(direction.v, false, part, direction.v);
  } else {
    if (const int error = request(CCREADCOUNTER)) return error;
    direction = point - Vec3(vtalk.xyz);
    if (const int error = normalise(direction)) return error;
  }
  if (!ball_diameter.empty()) {
    double diameter = 0;
    if (const int error = expr(ball_diameter, diameter)) return error;
    SystemAxis(kLength, diameter);
    point = centre_of_our_ball(point, direction, diameter);
  }
  SetPoint hit;
  point.copy_to(hit.xyz);
  direction.copy_to(hit.ijk);
  hit.table_angle = vtalk.W;
  hit.tip_address = cv()->tip.data.rbyteoffset;
  if (const int error = PutPoint(hit)) return error;
  ++PointsRequested;
  return kOk;
}

}  // namespace qt7
