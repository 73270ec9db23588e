#include "qt7/measure/patterns/plane_grid.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/roles/argument_defaults.h"

namespace qt7 {
namespace {

enum PlaneArgument { kPointSpacing, kRowSpacing, kSide, kFirstCorner };

struct Row {
  Vec3 from, to;
  double points;  // as a double: a tiny spacing gives more than an int holds
};

// "+Z" is a plane that is probed from above.
int read_approach(Co& co, Vec3& approach) {
  const std::string_view side = co.ar[kSide].arg;
  if (side.size() < 2 || side[1] == '?') {
    co.ar[kSide].ArgError = kErrArgumentEmpty;
    return kErrArgumentEmpty;
  }
  const std::size_t axis = std::string_view("XYZ").find(side[1]);
  if (axis == std::string_view::npos) return kErrSyntax;
  approach = {};
  approach[static_cast<int>(axis)] = side[0] == '-' ? 1 : -1;
  a_part2mach(approach.v, false, cv()->part_alignment, approach.v);
  return 0;
}

int read_corners(const Co& co, std::array<Vec3, 4>& corners) {
  for (int i = 0; i < 4; ++i)
    if (const int error = machine_point(co, kFirstCorner + 3 * i, corners[i].v)) return error;
  return 0;
}

// Unit normal that points to the probe. An axis along the plane doesn't tell on which side that is.
int find_normal(Co& co, const std::array<Vec3, 4>& corners, const Vec3& approach, Vec3& normal) {
  constexpr double kAlongPlane = 0.01;
  SetPoint hits[4];
  for (int i = 0; i < 4; ++i) {
    corners[i].copy_to(hits[i].xyz);
    approach.copy_to(hits[i].ijk);
    hits[i].tip_address = -1;
  }
  FeatureRec plane;
  if (const int error = plane_meas(false, false, hits, plane)) return error;
  normal = plane.ijk;
  const double along = dot(normal, approach);
  if (std::abs(along) < kAlongPlane) return set_status(co, kSide, kErrFrame);
  if (along > 0) normal = -normal;
  return 0;
}

int check_edges(const std::array<Vec3, 4>& corners) {
  for (int i = 0; i < 4; ++i) {
    const int next = (i + 1) % 4;
    if (length(corners[next] - corners[i]) >= kShortestLine) continue;
    error_details().error_text =
        format_text("%s: %d & %d", GetError(kErrCornersTooClose).c_str(), i + 1, next + 1);
    return kErrWithOwnText;
  }
  return 0;
}

double count_steps(double length, double spacing) {
  return spacing == 0 ? 2 : std::max(2.0, std::floor(spacings_in(length, spacing)) + 1);
}

int lay_out_rows(const std::array<Vec3, 4>& corners, double spacing, double row_spacing,
                 std::vector<Row>& rows) {
  const Vec3 first_side = corners[3] - corners[0], second_side = corners[2] - corners[1];
  const double count = count_steps(std::min(length(first_side), length(second_side)), row_spacing);
  if (!(count <= kMaxHits)) return kErrTooManyHits;
  double hits = 0;
  for (int i = 0; i < count; ++i) {
    const double part = i / (count - 1);
    Row row{corners[0] + part * first_side, corners[1] + part * second_side, 0};
    const double row_length = length(row.to - row.from);
    if (row_length < kShortestLine) return kErrCornersTooClose;
    hits += row.points = count_steps(row_length, spacing);
    if (i % 2 != 0) std::swap(row.from, row.to);
    rows.push_back(row);
  }
  return hits <= kMaxHits ? 0 : kErrTooManyHits;
}

}  // namespace

int count_grid(const Co& co, int& rows) {
  double spacing[2];
  std::array<Vec3, 4> corners;
  std::vector<Row> laid_out;
  if (GetNewUnits(co, kPointSpacing, kLength, spacing) || read_corners(co, corners) ||
      lay_out_rows(corners, spacing[0], spacing[1], laid_out))
    return 0;
  double hits = 0;
  for (const Row& row : laid_out) hits += row.points;
  rows = static_cast<int>(laid_out.size());
  return static_cast<int>(hits);
}

int measure_plane_grid(Co& co) {
  double spacing[2];
  std::array<Vec3, 4> corners;
  Vec3 approach, normal;
  std::vector<Row> rows;
  if (const int error = read_approach(co, approach)) return error;
  if (const int error = GetNewUnits(co, kPointSpacing, kLength, spacing)) return error;
  if (const int error = read_corners(co, corners)) return error;
  for (int i = 0; i < 2; ++i)
    the_argument_defaults().SaveArgDefD(spacing[i], kLength, kRememberedGridSpacing + i);
  if (const int error = find_normal(co, corners, approach, normal)) return error;
  if (const int error = StartCurFeat(co, true, measuring_command(co.comm_opt_num)->minimum_hits))
    return error;
  note_open_feature(CurFeat);
  if (const int error = check_edges(corners)) return error;
  if (const int error = lay_out_rows(corners, spacing[0], spacing[1], rows)) return error;

  return run_confirmed(co, kFirstCorner, [&] {
    for (const Row& row : rows)
      if (const int error = auto_line(-spacing[0], row.from.v, (-normal).v, row.to.v,
                                      &row == &rows.front(), normal.v))
        return error;
    return 0;
  });
}

}  // namespace qt7
