// What macros work out from features to plan their moves. A name that begins with ' or ` is that of
// a CAD feature. All values are the operator's: part or displayed coordinates, in his unit.
#pragma once
#include <array>
#include <string>
#include <string_view>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::cad {

// Each answers below 0 when the operator gives up.
class MoveQuestions {
 public:
  virtual ~MoveQuestions() = default;
  virtual int movement(std::string_view title, std::string_view text) = 0;  // 0, 1, 2: IS, IC, OC
  virtual int reverse(std::string_view text) = 0;                           // 1: yes
  virtual int probe_is_placed(std::string_view text) = 0;
};

// From a point at a right angle to a line, within a plane. The line goes through the first feature
// in the direction of the second.
[[nodiscard]] int CalcApproachVector(std::string_view through, std::string_view along,
                                     std::string_view plane, const Vec3& from, Vec3& vector);

// The distance of a point from the feature's centre, and the word for the movement that goes with
// it. A method that names a movement overrules that; ASK asks.
[[nodiscard]] int CalcIdOd(std::string_view feature, bool in_its_plane, const Vec3& point,
                           std::string_view method, MoveQuestions& ask, std::string& word,
                           double& distance);

// The arc, shortened by the offset at both ends. A full circle has the end kNoAngle.
[[nodiscard]] int CalcAngles(std::string_view feature, double offset_deg,
                             std::array<double, 2>& angles_deg);

[[nodiscard]] int RedrawFeature(std::string_view feature, bool shown);

// Index 0 empties the buffer first.
[[nodiscard]] int PutPtInBuffer(int index, const Vec3& point, const Vec3& direction);
// The buffer's first four points laid into a CAD feature's plane, and the side it is probed from.
[[nodiscard]] int GetPlanePoints(std::string_view feature, MoveQuestions& ask,
                                 std::array<Vec3, 4>& points, std::string& side);

}  // namespace qt7::cad
