#include "qt7/plot/report/feature_nominals.h"

#include <algorithm>

namespace qt7 {

std::map<std::string, FeatureNominals>& feature_nominals() {
  static std::map<std::string, FeatureNominals> nominals;
  return nominals;
}

void note_judged(const std::string& feature, std::string_view letters) {
  if (OutTol == kNotJudged) return;
  FeatureNominals& noted = feature_nominals()[feature];
  for (const char letter : letters) {
    const std::size_t axis = kReportAxes.find(letter);
    // All zero: the program has never named any.
    if (axis == kReportAxes.npos ||
        std::ranges::all_of(Tolerance.values, [axis](const auto& row) { return row[axis] == 0; }))
      continue;
    noted.axes[axis] = true;
    for (int i = 0; i < 3; ++i) noted.tolerance.values[i][axis] = Tolerance.values[i][axis];
    noted.measured.values[0][axis] = TolResults.values[0][axis];
  }
}

}  // namespace qt7
