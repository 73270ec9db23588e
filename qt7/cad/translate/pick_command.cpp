#include "qt7/cad/translate/pick_command.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <utility>

#include "qt7/cad/translate/plot_features.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/language/plot_file.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

enum Slot { kX, kY, kDecimals, kTitle, kReach, kKind, kList };

constexpr int kMostDecimals = 3;
constexpr int SelectionColor = 5, HighlightColor = 4;
constexpr int kColourInstead = 3;  // for a feature that has that colour anyway

struct Pick {
  const PlotFeature* feature;
  std::time_t time;
};

class Picker {
 public:
  Picker(const std::vector<PlotFeature>& features, double reach, DrawingPlot& window)
      : features_(features), reach_(reach), window_(window) {}

  std::string CheckPlotFeat(plot::Point cursor, bool clicked) {
    const PlotFeature* feature = nearest(cursor);
    if (highlighted_ && highlighted_ != feature && !is_picked(highlighted_))
      window_.HighLight(highlighted_->shape(), highlighted_->colour, highlighted_->dashes);
    const bool was_highlighted = std::exchange(highlighted_, feature) == feature;
    if (!feature) return "";
    if (clicked && !std::erase_if(picks, [&](const Pick& pick) { return pick.feature == feature; }))
      picks.push_back({feature, std::time(nullptr)});
    if (clicked || !(was_highlighted || is_picked(feature))) {
      const int colour = is_picked(feature) ? SelectionColor : HighlightColor;
      window_.HighLight(feature->shape(), colour == feature->colour ? kColourInstead : colour,
                        feature->dashes);
    }
    return feature->name;
  }

  std::vector<Pick> picks;

 private:
  const PlotFeature* nearest(plot::Point cursor) const {
    const PlotFeature* best = nullptr;
    double best_distance = 999999;
    for (const PlotFeature& feature : features_)
      if (const auto distance = feature.distance_from(cursor, reach_);
          distance && *distance < best_distance)
        best = &feature, best_distance = *distance;
    return best;
  }
  bool is_picked(const PlotFeature* feature) const {
    return std::ranges::find(picks, feature, &Pick::feature) != picks.end();
  }

  const std::vector<PlotFeature>& features_;
  double reach_;
  DrawingPlot& window_;
  const PlotFeature* highlighted_ = nullptr;
};

int check_name(std::string& name) {
  if (const int bad = fix_feature_name(name)) return bad;
  FeatureRec ignored;
  const bool reserved =
      IsItRsvName(name) || IsItMath(name) || FindFeature(name, ignored) == kErrStandardFeature;
  return reserved ? kErrStandardFeature : kOk;
}

int read_list(const Co& co, std::vector<PlotFeature>& features) {
  constexpr int kMayBeEmpty = 4;  // a drawing of points and texts has nothing to pick
  std::string path;
  if (const int bad = f_FileExists(plot::pick_list_name(upper(co.ar[kList].arg.view())), kInfoFile,
                                   kMayBeEmpty, path))
    return bad;
  return ReadFeatPlotInfo(path, features);
}

int store_picks(const Co& co, const std::string& name, const std::vector<Pick>& picks) {
  int count = 0;
  for (const Pick& pick : picks) {
    std::printf("MEAS: %s %s\n", pick.feature->name.c_str(), std::ctime(&pick.time));
    const std::string element = name + "[" + std::to_string(++count) + "]";
    if (const int bad = AddStringFeature(element, co, kTextVariable, pick.feature->name))
      return bad;
  }
  FeatureRec variable;
  BuildFeature(name + "[0]", variable);
  InitMiscFeatureInfo(co, variable);
  variable.id = kNumericVariable;
  if (const int bad = PutExtValue(count, variable, "")) return bad;
  return UpdateFeatureFile(variable);
}

}  // namespace

int pick_plot_features(Co& co, DrawingPlot& window) {
  if (given(co, kKind) && co.ar[kKind].u.i != 0) {
    error_details().error_text = "This option not yet available";
    return set_status(co, kKind, kErrWithOwnText);
  }
  std::string name = co.Label.str(), title;
  if (const int bad = check_name(name)) return co.LabelStatus = static_cast<int16_t>(bad);
  if (const int bad = GetStringArg(co, kTitle, title)) return set_status(co, kTitle, bad);
  std::vector<PlotFeature> features;
  if (const int bad = read_list(co, features)) return set_status(co, kList, bad);

  Picker picker(features, co.ar[kReach].u.d, window);
  if (!learning()) {
    const int result = window.GetButtonList(
        {co.ar[kX].u.d, co.ar[kY].u.d}, std::min(co.ar[kDecimals].u.i, kMostDecimals), title,
        [&](plot::Point cursor, bool clicked) { return picker.CheckPlotFeat(cursor, clicked); });
    if (result < 0) return result;
  }
  return store_picks(co, name, picker.picks);
}

}  // namespace qt7
