#include "qt7/measure/command_table.h"

#include <algorithm>
#include <iterator>

#include "qt7/foundation/option_codes.h"

namespace qt7 {
namespace {

// clang-format off
constexpr MeasuringCommand kCommands[] = {
    //                     hits pln sid cnt pos dir 2nd dia 2di wid len nrm ang lrn hand
    {op::kGeomPoint,          1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  0,  1},
    {op::kGeom2dLine,         2,  0, -1, -1,  2, -1,  8, -1, -1, -1, -1, -1, -1,  2,-40},
    {op::kGeom3dLine,         2, -1, -1, -1,  2, -1,  8, -1, -1, -1, -1, -1, -1,  2,-40},
    {op::kGeomPlane,          3, -1, -1, -1,  3, -1,  9, -1, -1, -1, -1, -1, -1,  4,-41},
    {op::kGeomCircle,         3,  0,  1,  2,  3, -1, -1,  6, -1, -1, -1, -1,  7,  3,-42},
    {op::kGeomCylinder,       5, -1,  0,  1,  2, -1,  6,  5, -1, -1, -1, -1,  9,  6,-44},
    {op::kGeomCone,           6, -1,  0,  1,  2, -1,  6,  5,  9, -1, -1, -1, 10,  6,-45},
    {op::kGeomSphere,         4, -1,  0, -1,  3,  7, -1,  6, -1, -1, -1, -1, 10,  4,-43},
    {op::kGeomSlot,           5,  0, -1, -1,  1,  4, -1, -1, -1,  7,  8, -1, -1,  5,  5},
    {op::kGeomCenter,         1,  0, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  0,  1},
    {op::kGeomAfr,            1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  0,  0},
    {op::kQualifyNewTip,      4, -1,  1, -1,  4,  8, -1,  7, -1, -1, -1, -1, 11,  4,-43},
    {op::kTipqualSphere,      4, -1,  1, -1,  4,  8, -1,  7, -1, -1, -1, -1, 11,  0,  0},
    {op::kQualifyOneTip,      4, -1,  0, -1,  3,  7, -1,  6, -1, -1, -1, -1, 10,  4,-43},
    {op::kQualifyLocate,      1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  0,  1},
    {op::kQualifyTaper,       6, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  0,-45},
    {op::kGeomSetpoint,       1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  0,  0},
    {op::kGeomEmpty,          1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  0,  0},
    {op::kSheetMetalSurface,  1, -1, -1, -1,  3,  6, -1, -1, -1, -1, -1, -1, -1,  1,  1},
    {op::kSheetMetalEdge,     1, -1, -1, -1,  3,  6, -1, -1, -1, -1, -1, -1, -1,  1,  1},
    {op::kSheetMetalHole,     3, -1, -1, -1,  3,  6, -1,  9, -1, -1, -1, -1, -1,  3,  3},
    {op::kSheetMetalStud,     3, -1, -1, -1,  3,  6, -1,  9, -1, -1, -1, -1, -1,  6,  6},
    {op::kSheetMetalSlot,     5, -1, -1, -1,  4,  7, -1, -1, -1, 13, 14, 10, -1,  5,  5},
};
// clang-format on

}  // namespace

const MeasuringCommand* measuring_command(int32_t code) {
  const auto row = std::ranges::find(kCommands, code, &MeasuringCommand::code);
  return row == std::end(kCommands) ? nullptr : row;
}

}  // namespace qt7
