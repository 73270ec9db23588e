#include "qt7/measure/learning/instructions.h"

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/learning/fill_sheet.h"
#include "qt7/measure/learning/north_pole.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

enum ShortText {
  kTouchThe = 62,
  kTakeThePoint = 75,
  kFirstTake = 78,
  kOnTheSheet,
  kAlongTheEdge,
  kSlotOfFive,
  kSlotOfSix,
  kThreeAtEachEnd,  // those for the points of a line follow it
  kCorners = 87,
  kMorePoints,
  kTaken = 180,
  kTouchTheReference = 1419,
  kAnglesCountFrom = 1550,
  kTowards
};

std::string text(int number) { return GetTextPtr(kText20, number); }

std::string long_text(int number) {
  std::string found;
  GetPrintButton(number, found);
  return found;
}

std::string order_of_hits(int32_t code) {
  switch (code) {
    case op::kGeom2dLine:
    case op::kGeom3dLine:
      return text(kThreeAtEachEnd + GetAutoInstrLINE());
    case op::kGeomPlane:
      return text(kCorners) + " " + text(kMorePoints);
    case op::kGeomCylinder:
    case op::kGeomCone:
      return text(kThreeAtEachEnd);
    case op::kGeomSlot:
    case op::kSheetMetalSlot:
      return text(kSlotOfFive) + '\n' + text(kSlotOfSix);
    default:
      return {};
  }
}

}  // namespace

std::string GetNorthPoleText() {
  constexpr int kTextOfKind[] = {0, 10, 19, 20};
  return Misc.npkind == kNoPole ? "" : long_text(kTextOfKind[Misc.npkind]);
}

std::string GetAutoInstructions(int32_t code) {
  std::string said;
  const auto add = [&](const std::string& paragraph) {
    if (!paragraph.empty()) said += (said.empty() ? "" : "\n\n") + paragraph;
  };
  const OptionRec* option = GetOptId(code);
  if (IsQualifyTip(code))
    add(text(kTouchTheReference));
  else if (!ComputeJustSample() && option)
    add(text(kTouchThe) + " " + option->name.str());
  if (IsSheetMetalFeature(code) && SamplePoints() > 0)
    add(text(kFirstTake) + format_text(" %2d ", SamplePoints()) +
        text(code == op::kSheetMetalEdge ? kAlongTheEdge : kOnTheSheet));
  if (!ComputeJustSample()) add(order_of_hits(code));
  return said;
}

std::string where_angles_count(const Co& co) {
  if (co.comm_opt_num != op::kGeomCylinder && co.comm_opt_num != op::kGeomCone) return {};
  const MeasuringCommand& row = *measuring_command(co.comm_opt_num);
  if (!given(co, row.angles) && !given(co, row.angles + 1)) return {};
  Vec3 first, second;
  if (machine_point(co, row.position, first.v) || machine_point(co, row.second_position, second.v))
    return {};
  Vec3 axis = second - first;
  if (normalise(axis) != 0) return {};
  const FrameAxes axes = frame_axes(axis.v);
  const auto name = [](int axis) { return std::string(" +") + "XYZ"[axis] + ' '; };
  return text(kAnglesCountFrom) + name(axes.x) + text(kTowards) + name(axes.y);
}

std::string GetLearnAMoveText(int32_t code) {
  switch (code) {
    case op::kMoveProbe:
      return long_text(13);
    case op::kMoveTable:
      return long_text(14);
    case op::kMoveWrist:
      return long_text(15);
    case op::kMoveAll:
      return long_text(22);
    case op::kMeasure:
      return format_text("%s\n\n%d %s: %s", text(kTakeThePoint).c_str(), PointsRequested,
                         text(kTaken).c_str(), CurFeat.name.c_str());
    default:
      return long_text(23);
  }
}

}  // namespace qt7
