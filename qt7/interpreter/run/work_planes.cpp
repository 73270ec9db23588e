#include "qt7/interpreter/run/work_planes.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/text/text_commands.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr int kXyPlaneWord = 187, kStandardPlanes = 3, kPolarWord = 761;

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

std::string argument(const Co& co, int slot) {
  return given(co, slot) ? co.ar[slot].arg.str() : "";
}

// -1: it is none.
int standard_number(std::string_view plane) {
  for (int i = 0; i < kStandardPlanes; ++i)
    if (plane == GetSwitch(kXyPlaneWord + i)) return i;
  return -1;
}

bool measures(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && option->kind_letter == 'D';
}

FollowedPlane planes_behind(std::string_view text) {
  FollowedPlane plane;
  for_each_command(text, [&plane](const Co& co) { plane.follow(co); });
  return plane;
}

}  // namespace

std::string signed_name(const FeatureRec& plane) {
  FeatureRec stored;
  const bool reversed = GetFeatData(plane.name, 0, kPlane, stored) == kOk &&
                        dot(Vec3(stored.ijk), Vec3(plane.ijk)) < 0;
  return (reversed ? "-" : "") + plane.name.str();
}

std::string_view without_sign(std::string_view plane) {
  return plane.substr(plane.starts_with('-'));
}

FollowedPlane::FollowedPlane() {
  if (const auto call = counted_at_call())
    stands_at(*call);
  else if (SubLevel == 0)
    name = standard_name();
}

void FollowedPlane::stands_at(const WhatCounts& counted) {
  name = counted.plane_name;
  polar = standard = counted.tolerance.stdplane;
}

std::string FollowedPlane::standard_name() const {
  return standard < 0 ? "" : GetSwitch(kXyPlaneWord + standard);
}

bool FollowedPlane::follow(const Co& co) {
  const std::string chosen = chosen_by(co);
  if (co.comm_opt_num == op::kReportStdPlane) standard = standard_number(argument(co, 0));
  if (co.comm_opt_num == op::kReportFeature || co.comm_opt_num == op::kReportStdPlane)
    polar = standard;
  if (co.comm_opt_num == op::kExecSubroutine) return name.clear(), true;
  if (!chosen.empty()) planes_.insert(name = chosen);
  const int plane = standard_number(without_sign(name));
  if (row_of(co) != std::end(kRows) && plane >= 0) standard = plane;
  return !chosen.empty();
}

std::string FollowedPlane::chosen_by(const Co& co) {
  constexpr int kDirection = 1;
  if (co.comm_opt_num == op::kMacroStart) return standard_name();
  if (measures(co)) in_work_ = co.comm_opt_num == op::kGeomPlane ? co.Label.view() : "";
  if (co.comm_opt_num == op::kDone) return std::exchange(in_work_, {});
  if (co.comm_opt_num == op::kGeomPoint) {
    const std::string direction = argument(co, kDirection);
    const bool is_plane = standard_number(direction) >= 0 || planes_.contains(direction);
    return is_plane ? direction : "";  // it may be a line's
  }
  const auto row = row_of(co);
  return row != std::end(kRows) ? argument(co, row->slot) : "";
}

bool may_choose_work_plane(const Co& co) {
  return row_of(co) != std::end(kRows) || co.comm_opt_num == op::kGeomPlane ||
         co.comm_opt_num == op::kDone || co.comm_opt_num == op::kGeomPoint ||
         co.comm_opt_num == op::kMacroStart || co.comm_opt_num == op::kExecSubroutine;
}

void keep_work_plane(std::string_view above, std::string_view text, std::string& tail) {
  const std::string former = planes_behind(above).name;
  FollowedPlane present = planes_behind(text);
  if (former.empty() || former == present.name) return;
  struct Name {
    std::size_t place;
    std::string text;
  };
  std::vector<Name> names;
  bool may_be_passed = false;  // by a jump
  for (const std::string_view line : split_lines(tail)) {
    Co co;
    if (check_line(line, co)) continue;
    if (present.follow(co)) break;
    const int command = GetComId(co.Command);
    may_be_passed |= command == cmd::kBranch || command == cmd::kGoto || command == cmd::kWhen;
    const std::size_t start = line.data() - tail.data(), arguments = line.find(';');
    if (arguments == line.npos || !(names.empty() || may_be_passed)) continue;
    const auto row = row_of(co);
    if (row != std::end(kRows) && row->may_be_empty)
      names.push_back({start + arguments + 1, ' ' + former});
    else if (const std::size_t polar = line.find(GetSwitch(kPolarWord), arguments);
             co.comm_opt_num == op::kGeomPoint && polar != line.npos && co.num_args_act < 2)
      names.push_back({start + polar + GetSwitch(kPolarWord).size(), ", " + former});
  }
  for (; !names.empty(); names.pop_back()) tail.insert(names.back().place, names.back().text);
}

}  // namespace qt7
