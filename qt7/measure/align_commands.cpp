#include "qt7/measure/align_commands.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/messages/thermcomp_message.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/comp_client.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {
namespace {

constexpr int kReplaceAlignmentQuestion = 97;
constexpr int kPartPlane = 7;  // standard features that the alignment was made from: 7, 8, 9
constexpr int kPlaced = 1, kDirected = 4;

int read_feature(Co& co, int slot, int kinds, FeatureRec& feature) {
  return set_status(co, slot, GetFeatData(co.ar[slot].arg, 1, kinds, feature));
}

// The alignment is no longer the one that was stored under a name.
void mark_changed() {
  AlignInfo.record.name = "";
  AlignInfo.record.time = time_now();
}

void stands_on_part() {
  AlignInfo.recalled = false;
  AlignInfo.measured = true;
}

// Moved or turned by what has a name, such as a bore's place, it goes with the part.
void mark_changed_by(const Co& co, int numbers) {
  const auto is_letter = [](unsigned char c) { return std::isalpha(c) != 0; };
  mark_changed();
  for (int i = 0; i < numbers; ++i)
    if (std::ranges::any_of(std::string_view(co.ar[i].arg), is_letter)) stands_on_part();
}

std::string full_name(std::string_view file, std::string_view name) {
  return std::string(file) + '/' + std::string(name);
}

// ALIGN/PART
int N_36301(Co& co, int) {
  PrintCo(co);
  constexpr int kKinds[3] = {kDirected, kDirected, kPlaced};
  FeatureRec features[3];
  int result = kOk;
  for (int i = 0; i < 3; ++i) {
    const int error = read_feature(co, i, kKinds[i], features[i]);
    if (result == kOk) result = error;
  }
  if (result) return result;
  if (const int error = align_part(features[0], features[1], features[2], co.ar[3].arg))
    return error;
  return take_new_alignment(features);
}

// ALIGN/SAVE
int N_36302(Co& co, int) {
  PrintCo(co);
  const std::string_view file = co.ar[0].arg, name = co.ar[1].arg;
  const int question = learning() ? kReplaceAlignmentQuestion : 0;
  const int result = save_part_alignment(file, name, question);
  set_status(co, result == kErrRefused ? 1 : 0, result);
  if (result) return result;
  if (AlignInfo.measured)
    AlignInfo.saved_measured.insert(full_name(file, name));
  else
    AlignInfo.saved_measured.erase(full_name(file, name));
  return the_cad_model().CadAlignSave(file, name);
}

// ALIGN/RECALL
int N_36303(Co& co, int) {
  PrintCo(co);
  const std::string_view file = co.ar[0].arg, name = co.ar[1].arg;
  AlignRec part;
  if (const int error = align_read(file, name, kPartAlignmentFile, part)) return error;
  if (std::exchange(part.by_scales, 0)) {
    if (const int error = correct_for_temperature(part.origin, kFromMachine)) return error;
  } else if (cv()->temperature_switch) {  // of an earlier version
    constexpr int kMustHaveBeenOn = 1647;
    remark_on(co, kMustHaveBeenOn);
  }
  cv()->part_alignment = part;
  BuildStdAlign();
  StdPartAlignInit();
  AlignInfo.measured = AlignInfo.saved_measured.contains(full_name(file, name));
  AlignInfo.recalled = !AlignInfo.measured;
  return the_cad_model().CadAlignRecall(file, name);
}

// ALIGN/ON
int N_36304(Co& co, int) {
  PrintCo(co);
  cv()->part_alignment.state = 1;
  BuildStdAlign();
  return the_cad_model().CadAlignState(true);
}

// ALIGN/OFF
int N_36305(Co& co, int) {
  PrintCo(co);
  cv()->part_alignment.state = 0;
  StdAlignInit();
  return the_cad_model().CadAlignState(false);
}

// ALIGN/MOVE
int N_36306(Co& co, int) {
  PrintCo(co);
  double origin[3];
  if (const int error = GetNewUnits(co, 0, kLength, origin)) return error;
  AlignRec& part = cv()->part_alignment;
  const bool was_off = part.state != 1;
  a_part2mach(origin, true, part, part.origin);
  if (was_off) {
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) part.matrix[i][j] = i == j;
    part.state = 1;
  }
  BuildStdAlign();
  if (was_off) StdPartAlignInit();
  mark_changed_by(co, 3);
  return the_cad_model().CadAlignTranslate(origin);
}

// ALIGN/ROTATE
int N_36307(Co& co, int) {
  PrintCo(co);
  FeatureRec axis;
  if (const int error = read_feature(co, 1, kDirected, axis)) return error;
  double degrees;
  if (const int error = GetNewUnits(co, 0, kAngleFirst, {&degrees, 1})) return error;
  const bool was_off = cv()->part_alignment.state != 1;
  FeatureRec axis_in_part = axis;  // the model turns about the same one of its axes
  a_mach2part(axis.ijk, false, cv()->part_alignment, axis_in_part.ijk);
  if (const int error = turn_alignment(co, degrees, axis)) return set_status(co, 1, error);
  BuildStdAlign();
  if (was_off) StdPartAlignInit();
  mark_changed_by(co, 1);
  return the_cad_model().CadAlignRotate(degrees, axis_in_part);
}

}  // namespace

int save_part_alignment(std::string_view file, std::string_view name, int question) {
  AlignRec part = cv()->part_alignment;
  if (const int error = correct_for_temperature(part.origin, kToMachine)) return error;
  part.by_scales = 1;
  return align_write(file, name, question, kPartAlignmentFile, part);
}

int take_new_alignment(const AlignedBy& features) {
  std::copy_n(features, 3, StandList + kPartPlane);
  mark_changed();
  stands_on_part();
  Misc.level = features[0].name;
  BuildStdAlign();
  return the_cad_model().CadRedraw(true);
}

int turn_alignment(const Co& co, double degrees, const FeatureRec& feature) {
  constexpr double kNearlyAlong = 0.985;  // about 10 degrees
  constexpr int kNearestAxisText = 1660;
  Vec3 direction;
  a_mach2part(feature.ijk, false, cv()->part_alignment, direction.v);
  const int axis = largest_component(direction);
  if (!(std::abs(direction[axis]) > kNearlyAlong * length(direction))) {
    if (learning()) return error_about(kErrNoSuchValue, feature.name);
    remark_on(co, kNearestAxisText, std::string{"XYZ"[axis], '\n'});
  }
  align_rotate(degrees, feature);
  return kOk;
}

void register_alignment_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kAlignPart, N_36301},   {op::kAlignSave, N_36302},
                                         {op::kAlignRecall, N_36303}, {op::kAlignOn, N_36304},
                                         {op::kAlignOff, N_36305},    {op::kAlignMove, N_36306},
                                         {op::kAlignRotate, N_36307}};
  add_handlers(kRows);
}

}  // namespace qt7
