#include "qt7/screens/measure/sphere_on_machine.h"

#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/learning/fill_values.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/program_number.h"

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

// A command of the qualification, and the point on the machine that it gets its coordinates from.
struct Placed {
  MbNode* node = nullptr;
  pcd command;
  FeatureRec place;
  double way_mm = 0;  // along the place's direction
};

// Three arguments of the command that was checked last.
int into_machine_coordinates(int first, bool is_position, int unit, double* values) {
  double in_part[3];
  if (const int error = GetNewUnits(gm->co, first, unit, in_part)) return error;
  a_part2mach(in_part, is_position, cv()->part_alignment, values);
  return kOk;
}

int read_place(Placed& it, bool& has_place) {
  const Coordinates at = coordinates_of(it.command.minor);
  if (at == Coordinates()) return kOk;
  if (const int error = intp_pcd(it.command, Interpret::kCheck)) return error;
  const struct {
    int first;
    bool is_position;
    int unit;
    double* values;
  } triples[] = {{at.position, true, kLength, it.place.xyz},
                 {at.way, false, kLength, it.place.ijk},
                 {at.direction, false, kNoUnit, it.place.ijk}};
  for (const auto& [first, is_position, unit, values] : triples) {
    if (first < 0 || !all_given(gm->co, first, 3)) continue;
    if (const int error = into_machine_coordinates(first, is_position, unit, values)) return error;
    has_place = true;
  }
  if (at.way >= 0 && m_normvect(it.place.ijk, it.place.ijk, &it.way_mm)) has_place = false;
  return kOk;
}

int insert_before_mark(int command, int32_t code) {
  pcd Dt;
  return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsertBeforeMark}, Interpret::kNothing,
                command, code);
}

int put_numbers(pcd& p, int first, const Vec3& values) {
  std::string text;
  for (int i = 0; i < 3; ++i) {
    if (const int error = touched_number(text, values[i], kLabelSize)) return error;
    if (const int error = put_slot_text(p, first + i, text)) return error;
  }
  return kOk;
}

int learn_place(FeatureRec& place) {
  std::string name;
  if (const int error = GetNewName(op::kDefinePoint, name); error < 0) return error;
  place.name = name;
  place.id = kPoint;
  place.FeatOffset = -1;
  place.comm_opt_num = op::kDefinePoint;
  if (const int error = store_feature(place)) return error;

  pcd p;
  if (const int error = pcd_new(p, cmd::kDefine, op::kDefinePoint, kOneShot, kAllArguments))
    return error;
  set_slot_text(p, 0, name);
  Vec3 position = place.xyz;
  for (double& value : position.v) UserAxis(kLength, value);
  if (const int error = put_numbers(p, 1, position)) return error;
  if (length(place.ijk) > 0)
    if (const int error = put_numbers(p, 4, place.ijk)) return error;
  return buf_insert_at_mark(p, true);
}

// Text with the direction's letters behind it, or with none for the place itself.
int put_names(pcd& p, int first, const std::string& text, bool is_direction) {
  constexpr const char* kLetters[] = {".I", ".J", ".K"};
  for (int i = 0; i < 3; ++i) {
    const std::string value = is_direction ? text + kLetters[i] : text;
    if (const int error = put_slot_text(p, first_argument(p) + first + i, value)) return error;
  }
  return kOk;
}

int put_way(pcd& p, double length_mm, const FeatureRec& place) {
  UserAxis(kLength, length_mm);
  std::string text;
  if (const int error = configured_number(text, length_mm, kLabelSize)) return error;
  return put_names(p, 0, text + "*" + place.name.str(), true);
}

int name_place(Placed& it) {
  const Coordinates at = coordinates_of(it.command.minor);
  const std::string name = it.place.name.str();
  int error = kOk;
  if (at.position >= 0) error = put_names(it.command, at.position, name, false);
  if (!error && at.direction >= 0 && length(it.place.ijk) > 0)
    error = put_names(it.command, at.direction, name, true);
  if (!error && at.way >= 0) error = put_way(it.command, it.way_mm, it.place);
  if (error) return error;
  return buf_put_data(*it.node, it.command);
}

// Along its pole: the next part's first place may lie behind the sphere.
int learn_to_leave(const FeatureRec& sphere, const FeatureRec& pole) {
  pcd p;
  if (const int error = pcd_new(p, cmd::kMove, op::kMoveRelative, kOneShot, kAllArguments))
    return error;
  if (const int error = put_way(p, sphere.scn[1], pole)) return error;
  return do_pcd(p, {ValuesFrom::kRecord, InBuffer::kInsert}, Interpret::kNothing, p.major, p.minor);
}

}  // namespace

int learn_where_the_sphere_stands() {
  if (cv()->part_alignment.state != 1) return kOk;
  MbNode* const qualification = buf_mark(kBufFeature);
  std::vector<Placed> placed;
  for (MbNode* node = qualification; node; node = node->next) {
    Placed it;
    it.node = node;
    bool has_place = false;
    if (const int error = buf_get_data(it.command, node->record)) return error;
    if (it.command.major == cmd::kGenerate) return kOk;  // at a desk: no sphere was there
    if (const int error = read_place(it, has_place)) return error;
    if (has_place) placed.push_back(it);
  }
  if (placed.empty()) return kOk;  // all its hits are taken by hand
  if (const int error = insert_before_mark(cmd::kAlign, op::kAlignOff)) return error;
  for (Placed& it : placed) {
    if (const int error = learn_place(it.place)) return error;
    if (const int error = name_place(it)) return error;
  }
  if (const int error = insert_before_mark(cmd::kAlign, op::kAlignOn)) return error;
  const bool by_pattern = placed.size() == 1 && placed[0].node == qualification;
  return by_pattern ? learn_to_leave(CurFeat, placed[0].place) : kOk;
}

}  // namespace qt7
