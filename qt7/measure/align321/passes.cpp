#include "qt7/measure/align321/passes.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/align321/features.h"
#include "qt7/store/program/line_writer.h"

namespace qt7 {
namespace {

constexpr int kNone = -1;
constexpr int kMixedPositionText = 292;

// Where the automatic features have what. Positions and directions take three arguments.
struct AutomaticFeature {
  int32_t code;
  int kept;  // arguments of the manual form
  int multiplier, points, usual_points;
  int position, direction;  // these take the nominal values
  int plain_positions[3], plain_direction;
};
// clang-format off
constexpr AutomaticFeature AutoMap[] = {
    {op::kGeom2dLine,         1, -1, -1, 2,  2, -1, { 8, -1, -1},  5},
    {op::kGeom3dLine,         1, -1, -1, 2,  2, -1, { 8, -1, -1},  5},
    {op::kGeomPlane,          0, -1, -1, 4,  3, -1, { 6,  9, 12}, -1},
    {op::kGeomCircle,         1, -1,  2, 1,  3, -1, {-1, -1, -1}, -1},
    {op::kGeomSphere,         0,  1,  2, 1,  3,  7, {-1, -1, -1}, -1},
    {op::kGeomCylinder,       0, -1,  1, 1,  2, -1, { 6, -1, -1}, -1},
    {op::kGeomCone,           0, -1,  1, 1,  2, -1, { 6, -1, -1}, -1},
    {op::kGeomSlot,          10, -1, -1, 0,  1,  4, {-1, -1, -1}, -1},
    {op::kQualifyNewTip,      1,  2,  3, 1,  4,  8, {-1, -1, -1}, -1},
    {op::kQualifyOneTip,      0,  1,  2, 1,  3,  7, {-1, -1, -1}, -1},
    {op::kSheetMetalEdge,     2, -1, -1, 1,  3,  6, {-1, -1, -1}, -1},
    {op::kSheetMetalHole,     3, -1,  2, 1,  3,  6, {-1, -1, -1}, -1},
    {op::kSheetMetalSlot,     3, -1, -1, 5,  4,  7, {-1, -1, -1}, 10},
    {op::kSheetMetalStud,     3, -1,  2, 1,  3,  6, {-1, -1, -1}, -1},
    {op::kSheetMetalSurface,  2, -1, -1, 1,  3,  6, {-1, -1, -1}, -1}};
// clang-format on

bool has_text(const Co& co, int slot) { return slot < co.num_args_act && !co.ar[slot].arg.empty(); }

// Null also for a feature that is measured by hand already.
const AutomaticFeature* automatic_feature(const Co& co) {
  const auto* row = std::ranges::find(AutoMap, co.comm_opt_num, &AutomaticFeature::code);
  return row != std::end(AutoMap) && has_text(co, row->position) ? row : nullptr;
}

class ManualPass {
 public:
  explicit ManualPass(std::vector<Co>& program) : program_(program) {}

  int take(const Co& co) {
    switch (co.comm_opt_num) {
      case op::kMeasure:
        ++CM_ManPt;
        return kOk;
      case op::kMoveProbe:
      case op::kMoveRelative:
        return kOk;
      case op::kMoveAll:
        return keep_wrist(co), kOk;
    }
    const AutomaticFeature* row = automatic_feature(co);
    return row ? AppMan_AutoAsManual(co, *row) : (write(co), kOk);
  }

  void AppMan_WriteMANUAL() {
    if (CM_ManPt == 0) return;
    InitQT7Co(program_.emplace_back(), cmd::kManual, op::kManualHits, 1);
    program_.back().ar[0].arg = std::to_string(std::exchange(CM_ManPt, 0));
  }

 private:
  void write(const Co& co) {
    AppMan_WriteMANUAL();
    program_.push_back(co);
  }

  void keep_wrist(const Co& move) {
    enum { kAngleA = 3, kAngleB, kTip };
    Co turn;
    if (has_text(move, kTip)) {
      InitQT7Co(turn, cmd::kQualify, op::kQualifyTip, 1);
      turn.ar[0] = move.ar[kTip];
    } else if (has_text(move, kAngleA) && has_text(move, kAngleB)) {
      InitQT7Co(turn, cmd::kMove, op::kMoveWrist, 2);
      std::copy_n(move.ar + kAngleA, 2, turn.ar);
    } else {
      return;
    }
    write(turn);
  }

  static int count_in(const Co& co, int slot, int& count) {
    if (slot == kNone || !has_text(co, slot)) return kOk;
    double value = 0;
    const int error = expr(co.ar[slot].arg, value);
    count = whole_number(value);
    return error;
  }

  static int chosen_word(Co co, int slot) {
    (void)CheckArguments(co, 0);  // it has been learned, so the word is one of its list
    return co.ar[slot].ArgError == 0 ? co.ar[slot].u.i : 0;
  }
  static bool has_six_points(const Co& slot) { return chosen_word(slot, 2) != 0; }

  // A hole that has lost its direction is refused if it never samples. LEARN takes none in a run.
  static void let_hits_give_direction(Co& hole) {
    constexpr int kSampling = 1, kWhileLearning = 1, kSamplingWords = 487;
    if (chosen_word(hole, kSampling) == 0)
      set_switch_argument(hole, kSampling, kSamplingWords, kWhileLearning);
  }

  int AppMan_AutoAsManual(Co co, const AutomaticFeature& row) {
    int points = row.usual_points, multiplier = 1;
    if (row.code == op::kSheetMetalSlot && has_six_points(co)) points = 6;
    if (const int error = count_in(co, row.points, points)) return error;
    if (const int error = count_in(co, row.multiplier, multiplier)) return error;
    co.num_args_act = std::min(co.num_args_act, row.kept);
    std::fill(co.ar + row.kept, std::end(co.ar), CoArg());
    if (row.code == op::kSheetMetalHole) let_hits_give_direction(co);
    write(co);
    CM_ManPt = points * multiplier;
    lprintf(trace::k321, "%s: %s - Converted from AUTO to MAN; pts = %d\n", "AppMan_AutoAsManual",
            co.Label.c_str(), CM_ManPt);
    return kOk;
  }

  std::vector<Co>& program_;
  int CM_ManPt = 0;  // hits that are still to be asked for
};

enum class Triple { kPosition, kDistance, kDirection };

class AutomaticPass {
 public:
  AutomaticPass(const Nom321& data, const AlignRec& learned_in)
      : data_(data), learned_in_(learned_in) {}
  ~AutomaticPass() { cv()->inch = present_inch_; }
  AutomaticPass(const AutomaticPass&) = delete;

  int convert(Co& co) {
    const Nom321Feat* nominal = measured_by(co);
    switch (co.comm_opt_num) {
      case op::kUnitsMm:
      case op::kUnitsInch:
        cv()->inch = co.comm_opt_num == op::kUnitsInch;
        return kOk;
      case op::kMeasure:
        return convert_hit(co);
      case op::kMoveProbe:
      case op::kMoveAll:
        return plain(co, 0, Triple::kPosition);
      case op::kMoveRelative:
        return plain(co, 0, Triple::kDistance);
      case op::kQualifyDirection:
        return plain(co, 0, Triple::kDirection);
      case op::kGeomPoint:
      case op::kDone:
        open_point_ = co.comm_opt_num == op::kGeomPoint ? nominal : nullptr;
        return kOk;
    }
    const AutomaticFeature* row = automatic_feature(co);
    return row ? AppAuto_AutoAsAuto(co, *row, nominal) : kOk;
  }

 private:
  const Nom321Feat* measured_by(const Co& co) const {
    for (const auto& group : data_.groups)
      for (const Nom321Feat& feature : group)
        if (feature.command == co.CommOffset) return &feature;
    return nullptr;
  }

  static bool has_values(const Nom321Feat* nominal, int field) {
    return nominal && std::none_of(&nominal->fields[field], &nominal->fields[field] + 3,
                                   [](const std::string& text) { return text.empty(); });
  }

  // A nominal point lies on the surface, and its direction points out of it.
  int convert_hit(Co& co) const {
    constexpr int kDirection = 3, kBallDiameter = 6;
    if (const int error = AppAuto_ToPart(co, 0, open_point_, Triple::kPosition)) return error;
    if (const int error = AppAuto_ToPart(co, kDirection, open_point_, Triple::kDirection, true))
      return error;
    if (!has_values(open_point_, kPositionField)) return kOk;
    set_number_argument(co, kBallDiameter, 0);
    co.num_args_act = kBallDiameter + 1;
    return kOk;
  }

  int AppAuto_AutoAsAuto(Co& co, const AutomaticFeature& row, const Nom321Feat* nominal) const {
    if (const int error = AppAuto_ToPart(co, row.position, nominal, Triple::kPosition))
      return error;
    for (const int slot : row.plain_positions)
      if (const int error = plain(co, slot, Triple::kPosition)) return error;
    if (const int error = AppAuto_ToPart(co, row.direction, nominal, Triple::kDirection))
      return error;
    return plain(co, row.plain_direction, Triple::kDirection);
  }

  int AppAuto_ToPart(Co& co, int slot, const Nom321Feat* nominal, Triple kind,
                     bool reversed = false) const {
    const int field = kind == Triple::kPosition ? kPositionField : kDirectionField;
    if (slot == kNone || !has_values(nominal, field)) return plain(co, slot, kind);
    const std::span texts(&nominal->fields[field], 3);
    Vec3 values = kind == Triple::kPosition ? nominal->nominal : nominal->nominal_direction;
    if (kind == Triple::kDirection && std::ranges::none_of(texts, names_something))
      if (normalise(values)) return plain(co, slot, kind);  // 0, 0, 0 says nothing
    write_numbers(co, slot, reversed ? -values : values, kind);
    for (int i = 0; i < 3; ++i) {
      if (!names_something(texts[i])) continue;
      const std::string text = reversed ? "-(" + texts[i] + ")" : texts[i];
      if (text.size() > 24) return nominal_fault(kErrTextTooLongForVariable, "(" + text + ")");
      co.ar[slot + i].arg = text;
    }
    return kOk;
  }

  int plain(Co& co, int slot, Triple kind) const {
    if (slot == kNone) return kOk;
    Vec3 values;
    int numbers = 0;
    for (int i = 0; i < 3; ++i) {
      if (!has_text(co, slot + i) || names_something(co.ar[slot + i].arg)) continue;
      if (const int error = expr(co.ar[slot + i].arg, values[i])) return error;
      if (kind != Triple::kDirection) SystemAxis(kLength, values[i]);
      ++numbers;
    }
    if (numbers == 0) return kOk;
    if (numbers < 3) return refuse_mixture(co);
    const bool position = kind == Triple::kPosition;
    a_part2mach(values.v, position, learned_in_, values.v);
    a_mach2part(values.v, position, cv()->part_alignment, values.v);
    if (kind == Triple::kDirection) (void)normalise(values);  // no direction stays none
    write_numbers(co, slot, values, kind);
    return kOk;
  }

  static void write_numbers(Co& co, int slot, Vec3 values, Triple kind) {
    for (int i = 0; i < 3; ++i) {
      if (kind != Triple::kDirection) UserAxis(kLength, values[i]);
      co.ar[slot + i] = {};
      set_number_argument(co, slot + i, values[i]);
    }
    co.num_args_act = std::max(co.num_args_act, slot + 3);
  }

  static int refuse_mixture(const Co& co) {
    std::string line;
    BuildFullCmd(co, line);
    line.erase(0, line.find_first_not_of(' '));
    error_details().error_text = GetTextPtr(kText20, kMixedPositionText) + ' ' + line;
    return kErrWithOwnText;
  }

  const Nom321& data_;
  const AlignRec& learned_in_;
  const int32_t present_inch_ = cv()->inch;
  const Nom321Feat* open_point_ = nullptr;  // the nominal of the point whose hits these are
};

}  // namespace

int ConvertManual321(std::span<const Co> learned, std::vector<Co>& program) {
  ManualPass pass(program);
  for (const Co& co : learned)
    if (const int error = pass.take(co)) return error;
  pass.AppMan_WriteMANUAL();
  return kOk;
}

int ConvertAuto321(std::span<const Co> learned, const Nom321& data, const AlignRec& learned_in,
                   std::vector<Co>& program) {
  AutomaticPass pass(data, learned_in);
  for (const Co& co : learned)
    if (const int error = pass.convert(program.emplace_back(co))) return error;
  return kOk;
}

}  // namespace qt7
