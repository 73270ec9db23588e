#include "qt7/interpreter/run/made_planes.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

std::map<std::string, std::string> made;  // "": is being measured

}  // namespace

bool makes_plane(const Co& co) {
  constexpr int32_t kMakes[] = {op::kGeomPlane,          op::kDefinePlane,   op::kGeneratePlane,
                                op::kPerpendicularPlane, op::kSymmetryPlane, op::kTheoreticalPlane};
  return std::ranges::count(kMakes, co.comm_opt_num) != 0;
}

int PlaneLines::follow(const Co& co) {
  if (makes_plane(co)) {
    open_ = &last[GetElementName(co.Label)];
    *open_ = {co.CommOffset, {}};
  } else if (co.comm_opt_num == op::kDone) {
    open_ = nullptr;
  }
  if (!open_) return kOk;
  std::string text;
  const int error = command_text(co, text);
  open_->text += text;
  if (makes_plane(co) && co.comm_opt_num != op::kGeomPlane) open_ = nullptr;
  return error;
}

void follow_made_planes(const Co& co) {
  const bool ends = co.comm_opt_num == op::kDone && CurFeat.comm_opt_num == op::kGeomPlane;
  if (!ends && !makes_plane(co)) return;
  made.erase(ends ? CurFeat.name.str() : GetElementName(co.Label));
  if (learning()) return;  // its hits aren't all stored yet
  const KeptPlace kept;
  PlaneLines planes;
  if (SetPosRTL(kCommandSection, ends ? CurFeat.CommAddr : co.CommOffset)) return;
  for (Co next; ReadCoRTL(next) && next.CommOffset <= co.CommOffset;)
    if (planes.follow(next)) return;
  for (const auto& [name, lines] : planes.last)
    made[name] = co.comm_opt_num == op::kGeomPlane ? "" : lines.text;
}

void planes_were_learned(const PlaneLines& planes) {
  for (const auto& [name, lines] : planes.last) made.try_emplace(name, lines.text);
}

bool is_made_by(const std::string& name, const std::string& lines) {
  const auto found = made.find(name);
  return found == made.end() || found->second == lines;
}

}  // namespace qt7
