#include "qt7/interpreter/run/work_planes.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr struct {
  int32_t code;
  int slot;  // of the work plane
  bool may_be_empty;
} kRows[] = {{op::kGeom2dLine, 0, true},
             {op::kGeomCircle, 0, true},
             {op::kGeomSlot, 0, true},
             {op::kGeomCenter, 0, true},
             {op::kDistancePlane, 2, false},
             {op::kToleranceAnglePlane, 2, false},
             {op::kToleranceParallelPlane, 2, false},
             {op::kToleranceSquarePlane, 2, false},
             {op::kScanProfile, 1, false}};

auto row_of(const Co& co) {
  return std::ranges::find(kRows, co.comm_opt_num, [](const auto& row) { return row.code; });
}

}  // namespace

std::string work_plane_of(const Co& co) {
  if (co.comm_opt_num == op::kExecSubroutine) return std::string(kUnknownPlane);
  if (co.comm_opt_num == op::kGeomPlane) return co.Label.str();
  const auto row = row_of(co);
  return row != std::end(kRows) && given(co, row->slot) ? co.ar[row->slot].arg.str() : "";
}

std::string work_plane_behind(std::string_view text) {
  constexpr int kXyPlaneWord = 187;
  std::string plane = SubLevel == 0 ? GetSwitch(kXyPlaneWord) : "";
  for (const std::string_view line : split_lines(text))
    if (Co co; check_line(line, co) == kOk)
      if (std::string used = work_plane_of(co); !used.empty()) plane = std::move(used);
  return plane;
}

void keep_work_plane(std::string_view former, std::string_view present, std::string& tail) {
  if (former == present || former.empty() || former == kUnknownPlane) return;
  for (const std::string_view line : split_lines(tail)) {
    Co co;
    if (check_line(line, co)) continue;
    if (!work_plane_of(co).empty()) return;
    const auto row = row_of(co);
    if (row == std::end(kRows) || !row->may_be_empty) continue;
    const std::size_t arguments = tail.find(';', line.data() - tail.data());
    if (arguments != tail.npos) tail.insert(arguments + 1, ' ' + std::string(former));
    return;
  }
}

}  // namespace qt7
