// A measured feature is compared with its nominal values and tolerances. Millimetres and radians.
#pragma once
#include <string_view>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/records.h"
#include "qt7/store/report_settings.h"

namespace qt7 {

// What a record of two features says about its report.
struct FeatureToFeature {
  int normal = 0;  // of the plane: 0 X, 1 Y, 2 Z
  bool first_bonus = false, second_bonus = false;
  bool in_space = false;
  bool first_outer = false, second_outer = false;  // shafts
  bool polar = false;
};

struct Judgement {
  AxisTable results = {};  // measured, deviation, out of tolerance; and the bonus
  int layout = kByAxis;
  double direction = 0;  // of the position's deviation, in the plane
  FeatureToFeature pair;
};

// In which a position doesn't count: along a hole, shaft or slot, or across the plane in which the
// position is judged. Without length where all three coordinates count. direction: the feature's,
// in the part's coordinates.
Vec3 free_direction(const FeatureRec& feature, const Vec3& direction, std::string_view reported,
                    std::string_view counted, int standard_plane);

// Letters of the values that are reported, and of those that go to the statistics. They decide by
// which coordinates the position is judged and whether a size counts.
Judgement build_tol_table(const FeatureRec& feature, const AxisTable& tolerance, int layout,
                          std::string_view reported, std::string_view counted);

// How far a sheet-metal point lies from its nominal one, with a sign; -130 for other records, with
// all values 0.
int calc_vecttol(const FeatureRec& feature, const AxisTable& tolerance, double& measured,
                 double& deviation, double& out_of_tolerance);

// Whether the axis is outside; OutTol keeps that one was.
bool check_outtol(const AxisTable& results, int axis);
bool outside(double out_of_tolerance);  // a value that is no number is outside too

}  // namespace qt7
