#include "qt7/measure/learning/announced_moves.h"

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/learning/fill_values.h"
#include "qt7/measure/patterns/plane_grid.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

enum Words { kAt = 1594, kTo, kInPlane, kPoints, kInRows, kAngles };

std::string word(Words number) { return GetTextPtr(kText20, number); }

std::string number(const Co& co, int slot) {
  constexpr int kDecimals = 3;
  std::string text = fixed_text(co.ar[slot].u.d, 0, kDecimals);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

std::string place(const Co& co, int slot) {
  return number(co, slot) + ", " + number(co, slot + 1) + ", " + number(co, slot + 2);
}

std::string size(const Co& co, const MeasuringCommand& row) {
  std::string text;
  const auto add = [&](const char* before, int slot) {
    if (slot >= 0 && given(co, slot)) text += before + number(co, slot);
  };
  add(", D ", row.diameter);
  add(" / ", row.second_diameter);
  add(", ", row.width);
  add(" x ", row.length);
  return text;
}

int points_of_sphere(const Co& co, const MeasuringCommand& row) {
  const int levels = co.ar[row.selector + 1].u.i, points = co.ar[row.selector + 2].u.i;
  const bool begins_at_pole = !given(co, row.angles) || co.ar[row.angles].u.d == 0;
  return levels * points + begins_at_pole;
}

// 0 where nobody knows before the pattern runs. rows: of a face.
int count_points(const Co& co, const MeasuringCommand& row, int& rows) {
  constexpr int kSpacingOfLine = 1, kOrderOfSlot = 9;
  if (row.code == op::kGeomPlane) return count_grid(co, rows);
  if (row.code == op::kGeom2dLine || row.code == op::kGeom3dLine) {
    Vec3 start, end;
    double spacing = 0;
    if (read_length(co, kSpacingOfLine, spacing) || machine_point(co, row.position, start.v) ||
        machine_point(co, row.second_position, end.v))
      return 0;
    const double points = points_on_line(length(end - start), spacing);
    return points <= kMaxHits ? static_cast<int>(points) : 0;
  }
  if (row.code == op::kGeomSlot) return given(co, kOrderOfSlot) && co.ar[kOrderOfSlot].u.i ? 6 : 5;
  if (row.count >= 0) return co.ar[row.count].u.i;
  return row.selector >= 0 ? points_of_sphere(co, row) : 0;
}

}  // namespace

std::string announced_moves(const Co& co) {
  const MeasuringCommand* row = measuring_command(co.comm_opt_num);
  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (!row || !option || row->position < 0 || !all_given(co, row->position, 3)) return {};
  std::string said = option->name.str();
  if (row->selector >= 0 && given(co, row->selector)) said += " " + co.ar[row->selector].arg.str();
  said += size(co, *row) + ", " + word(kAt) + " " + place(co, row->position);
  if (row->second_position >= 0 && all_given(co, row->second_position, 3))
    said += " " + word(kTo) + " " + place(co, row->second_position);
  if (row->plane >= 0) {
    const std::string named = given(co, row->plane) ? co.ar[row->plane].arg.str() : "";
    said += " " + word(kInPlane) + " " + (named.empty() ? Misc.refpl.name.str() : named);
  }
  int rows = 0;
  if (const int points = count_points(co, *row, rows))
    said += ": " + std::to_string(points) + " " + word(kPoints);
  if (rows) said += " " + GetTextPtrReplace(kText20, kInRows, std::to_string(rows));
  if (row->angles >= 0 && given(co, row->angles) && given(co, row->angles + 1))
    said += ", " + word(kAngles) + " " + number(co, row->angles) + " " + word(kTo) + " " +
            number(co, row->angles + 1);
  return said;
}

}  // namespace qt7
