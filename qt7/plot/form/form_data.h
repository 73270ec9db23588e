// What a fit has kept for a form plot, and the deviations that follow from it. Lengths in mm.
#pragma once
#include <ctime>
#include <string_view>
#include <vector>

#include "qt7/plot/language/entity_axes.h"
#include "qt7/store/records.h"

namespace qt7::plot {

struct FormData {
  std::time_t time;            // when the hits were taken
  FeatureRec userfeat;         // in part coordinates
  FeatureRec curfeat;          // in its own frame, as the points are
  Triple pmax, pmin;           // where the extreme deviations are, in part coordinates
  std::vector<Triple> points;  // at least one
};

// 0, kErrFileMissing, or kErrRead for a file that is short or holds nonsense.
[[nodiscard]] int read_form_data(std::string_view path, FormData& data);

struct Deviations {
  Deviations(std::vector<double> deviations, double form_tolerance);

  std::vector<double> of_point;
  std::size_t imin, imax;
  double min, max, mean;
  double upper = 0, lower = 0;  // the tolerance, laid around the middle of the deviations; 0: none

  bool is_extreme(std::size_t point) const { return point == imin || point == imax; }
  bool in_band(double deviation) const;
  bool min_is_out() const { return lower != 0 && min < lower; }
  bool max_is_out() const { return upper != 0 && max > upper; }
  double reach() const;  // the largest magnitude that a plot has to show
  std::vector<int> histogram_bins() const;
};

}  // namespace qt7::plot
