#include "qt7/screens/measure/sphere_on_machine.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/learning/fill_values.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

// The first of three arguments, or -1.
struct Coordinates {
  int position = -1, way = -1, direction = -1;

  bool operator==(const Coordinates&) const = default;
};

Coordinates coordinates_of(int32_t code) {
  if (const MeasuringCommand* row = measuring_command(code))
    return {.position = row->position, .direction = row->direction};
  if (code == op::kMeasure) return {.position = 0, .direction = 3};
  if (code == op::kMoveProbe || code == op::kMoveAll) return {.position = 0};
  if (code == op::kMoveRelative) return {.way = 0};
  return {};
}

int into_machine_coordinates(Co& co, int first, bool is_position, int unit) {
  double values[3];
  if (const int error = GetNewUnits(co, first, unit, values)) return error;
  a_part2mach(values, is_position, cv()->part_alignment, values);
  for (int i = 0; i < 3; ++i) co.ar[first + i].ArgError = kErrArgumentEmpty;
  return FillDoubleCo(co, first, values, unit, touched_number);
}

// p: a command of the buffer; moved: whether it has coordinates.
int into_machine_coordinates(pcd& p, bool& moved) {
  const Coordinates at = coordinates_of(p.minor);
  if (at == Coordinates()) return kOk;
  if (const int error = intp_pcd(p, Interpret::kCheck)) return error;
  Co& co = gm->co;
  const struct {
    int first;
    bool is_position;
    int unit;
  } triples[] = {
      {at.position, true, kLength}, {at.way, false, kLength}, {at.direction, false, kNoUnit}};
  for (const auto& [first, is_position, unit] : triples) {
    if (first < 0 || !all_given(co, first, 3)) continue;
    if (const int error = into_machine_coordinates(co, first, is_position, unit)) return error;
    for (int i = first; i < first + 3; ++i)
      if (const int error = put_slot_text(p, first_argument(p) + i, co.ar[i].arg)) return error;
    moved = true;
  }
  return kOk;
}

int learn_behind(int command, int32_t code, const LearnedValues& values = {}) {
  pcd Dt;
  return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsert}, Interpret::kNothing, command, code,
                values);
}

// Along its pole: the next part's first place may lie behind the sphere.
int learn_to_leave(const FeatureRec& sphere, const Vec3& pole) {
  std::vector<double> way;
  for (int i = 0; i < 3; ++i) UserAxis(kLength, way.emplace_back(sphere.scn[1] * pole[i]));
  return learn_behind(cmd::kMove, op::kMoveRelative, {{}, way});
}

}  // namespace

int learn_where_the_sphere_stands() {
  if (cv()->part_alignment.state != 1) return kOk;
  std::vector<std::pair<MbNode*, pcd>> moved;
  for (MbNode* node = buf_mark(kBufFeature); node; node = node->next) {
    pcd p;
    bool has_coordinates = false;
    if (const int error = buf_get_data(p, node->record)) return error;
    if (p.major == cmd::kGenerate) return kOk;  // at a desk: no sphere was there
    if (const int error = into_machine_coordinates(p, has_coordinates)) return error;
    if (has_coordinates) moved.emplace_back(node, p);
  }
  if (moved.empty()) return kOk;  // all its hits are taken by hand
  for (const auto& [node, p] : moved) {
    const int32_t record = buf_save_data(p);
    if (record < 0) return record;
    node->record = record;
  }
  pcd Dt;
  if (const int error = do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsertBeforeMark},
                               Interpret::kNothing, cmd::kAlign, op::kAlignOff))
    return error;
  const bool by_pattern = moved.size() == 1 && moved[0].first == buf_mark(kBufFeature);
  if (by_pattern)
    if (const int error = learn_to_leave(CurFeat, cv()->tip.data.qualdir)) return error;
  return learn_behind(cmd::kAlign, op::kAlignOn);
}

}  // namespace qt7
