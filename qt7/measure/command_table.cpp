#include "qt7/measure/command_table.h"

#include <algorithm>
#include <iterator>

namespace qt7 {
namespace {

// Codes of sheet metal features; only their nominal values are described here.
enum : int32_t {
  kSheetPoint = 38801,
  kSheetEdge = 38802,
  kSheetHole = 38807,
  kSheetStud = 38808,
  kSheetSlot = 38809
};

// clang-format off
constexpr MeasuringCommand kCommands[] = {
    //                      hits plane side count  pos  dir  2nd  dia 2dia width len norm angles
    {kPointCommand,          1,  -1,  -1,  -1,     -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kLineCommand,           2,   0,  -1,  -1,      2,  -1,   8,  -1,  -1,  -1,  -1,  -1,  -1},
    {kLine3dCommand,         2,  -1,  -1,  -1,      2,  -1,   8,  -1,  -1,  -1,  -1,  -1,  -1},
    {kPlaneCommand,          3,  -1,  -1,  -1,      3,  -1,   9,  -1,  -1,  -1,  -1,  -1,  -1},
    {kCircleCommand,         3,   0,   1,   2,      3,  -1,  -1,   6,  -1,  -1,  -1,  -1,   7},
    {kCylinderCommand,       5,  -1,   0,   1,      2,  -1,   6,   5,  -1,  -1,  -1,  -1,   9},
    {kConeCommand,           6,  -1,   0,   1,      2,  -1,   6,   5,   9,  -1,  -1,  -1,  10},
    {kSphereCommand,         4,  -1,   0,  -1,      3,   7,  -1,   6,  -1,  -1,  -1,  -1,  10},
    {kSlotCommand,           5,   0,  -1,  -1,      1,   4,  -1,  -1,  -1,   7,   8,  -1,  -1},
    {kLocatedCommand,        1,   0,  -1,  -1,     -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kRecognisedCommand,     1,  -1,  -1,  -1,     -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kNewTipCommand,         4,  -1,   1,  -1,      4,   8,  -1,   7,  -1,  -1,  -1,  -1,  11},
    {kOnlyTipCommand,        4,  -1,   0,  -1,      3,   7,  -1,   6,  -1,  -1,  -1,  -1,  10},
    {kSphereLocationCommand, 1,  -1,  -1,  -1,     -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kTaperCommand,          6,  -1,  -1,  -1,     -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kSetPointCommand,       1,  -1,  -1,  -1,     -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kEmptyCommand,          1,  -1,  -1,  -1,     -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kSheetPoint,            1,  -1,  -1,  -1,      3,   6,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kSheetEdge,             1,  -1,  -1,  -1,      3,   6,  -1,  -1,  -1,  -1,  -1,  -1,  -1},
    {kSheetHole,             3,  -1,  -1,  -1,      3,   6,  -1,   9,  -1,  -1,  -1,  -1,  -1},
    {kSheetStud,             3,  -1,  -1,  -1,      3,   6,  -1,   9,  -1,  -1,  -1,  -1,  -1},
    {kSheetSlot,             5,  -1,  -1,  -1,      4,   7,  -1,  -1,  -1,  13,  14,  10,  -1},
};
// clang-format on

}  // namespace

const MeasuringCommand* measuring_command(int32_t code) {
  const auto row = std::ranges::find(kCommands, code, &MeasuringCommand::code);
  return row == std::end(kCommands) ? nullptr : row;
}

}  // namespace qt7
