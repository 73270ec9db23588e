#include "qt7/interpreter/run/made_planes.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/line_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

std::map<std::string, std::string> made;  // "": is being measured

bool is_constructed(const Co& co) {
  constexpr int32_t kCodes[] = {op::kGeneratePlane, op::kPerpendicularPlane, op::kSymmetryPlane,
                                op::kTheoreticalPlane};
  return std::ranges::count(kCodes, co.comm_opt_num) != 0;
}

bool makes_plane(const Co& co) {
  return co.comm_opt_num == op::kGeomPlane || co.comm_opt_num == op::kDefinePlane ||
         is_constructed(co);
}

PlaneLines lines_from(int64_t position, const Co& last) {
  const KeptPlace kept;
  PlaneLines planes;
  if (SetPosRTL(kCommandSection, position)) return planes;
  for (Co co; ReadCoRTL(co) && co.CommOffset <= last.CommOffset;)
    if (planes.follow(co)) break;
  return planes;
}

}  // namespace

int PlaneLines::follow(const Co& co) {
  std::string text;
  const int error = command_text(co, text);
  if (may_make_a_value(co)) all_ += text;
  if (makes_plane(co)) {
    open_ = &last[GetElementName(co.Label)];
    *open_ = {.position = co.CommOffset, .text = {}, .take_values = is_constructed(co)};
  } else if (co.comm_opt_num == op::kDone) {
    open_ = nullptr;
  }
  if (!open_) return error;
  open_->take_values |= names_a_value(co);
  open_->text = open_->take_values ? all_ : open_->text + text;
  if (makes_plane(co) && co.comm_opt_num != op::kGeomPlane) open_ = nullptr;
  return error;
}

void follow_made_planes(const Co& co) {
  const bool ends = co.comm_opt_num == op::kDone && CurFeat.comm_opt_num == op::kGeomPlane;
  if (!ends && !makes_plane(co)) return;
  made.erase(ends ? CurFeat.name.str() : GetElementName(co.Label));
  if (learning()) return;  // its hits aren't all stored yet
  const PlaneLines own = lines_from(ends ? CurFeat.CommAddr : co.CommOffset, co);
  if (own.last.empty()) return;
  const auto& [name, lines] = *own.last.begin();
  made[name] = co.comm_opt_num == op::kGeomPlane ? ""
               : lines.take_values               ? lines_from(0, co).last[name].text
                                                 : lines.text;
}

void planes_were_learned(const PlaneLines& planes) {
  for (const auto& [name, lines] : planes.last) made.try_emplace(name, lines.text);
}

bool is_made_by(const std::string& name, const std::string& lines) {
  const auto found = made.find(name);
  return found == made.end() || found->second == lines;
}

}  // namespace qt7
