// The nominals and limits that each feature was confirmed with, or that a run has judged it with.
#pragma once
#include <array>
#include <map>
#include <string>

#include "qt7/plot/report/report_axes.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {

struct FeatureNominals {
  std::array<bool, axis::kCount> axes = {};  // that have them
  AxisTable tolerance = {}, measured = {};   // in the system's units; measured: its first row
};
std::map<std::string, FeatureNominals>& feature_nominals();  // of the present program

// After a report in a run.
void note_judged(const std::string& feature, std::string_view letters);

}  // namespace qt7
