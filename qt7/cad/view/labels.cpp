#include "qt7/cad/view/labels.h"

#include <cstdlib>

#include "qt7/cad/model/shapes.h"
#include "qt7/cad/view/drawing.h"

namespace qt7::cad {
namespace {

Vec3 middle(const Vec3& a, const Vec3& b) { return 0.5 * (a + b); }

Vec3 default_place(const CadFeatureRec& feature) {
  if (feature.id == kCadText) return feature.text.position;
  if (feature.id == kCadPolyline) {
    std::vector<Vec3> vertices;
    static_cast<void>(read_vertices(feature, vertices));
    return vertices.empty() ? Vec3() : middle(vertices[0], vertices[vertices.size() > 1]);
  }
  if (kind_of(feature.id).points == 0) return {};
  const bool has_two = feature.comm_opt_num == op::kCadLine2pts || second_ring(feature);
  return middle(block(feature, kFirst), block(feature, has_two ? kSecond : kFirst));
}

// Up and down the diagonal in turn, so that labels of features at one place don't cover each other.
Vec3 nudge() {
  Labels& labels = state().labels;
  if (labels.CadNameRandom == 0) return {};
  labels.CadNameRandomSign = -labels.CadNameRandomSign;
  return erand48(labels.generator) * labels.CadNameRandomSign * labels.CadNameRandom *
         Vec3(1, 1, 1);
}

void take_look(CadFeatureRec& label) {
  label.table = state().labels.CadNameTEXT;
  label.colour = static_cast<int16_t>(state().labels.colour);
}

// False when the label is as it is wanted.
bool bring_up_to_date(const CadFeatureRec& feature, int display, CadFeatureRec& label) {
  const Labels& settings = state().labels;
  const bool shown = label.display != kCadHidden;
  if (display == kHideLabel) return label.display = kCadHidden, shown;
  const bool misplaced =
      !label.text.placed_by_default || (shown && label.text.nudge != settings.CadNameRandom);
  if (display == kLabelAtDefaultPlace && misplaced)
    return label = InitPlotFeatureName(feature), true;
  if (shown && label.table == settings.CadNameTEXT && label.colour == settings.colour) return false;
  if (!shown) label.text.nudge = settings.CadNameRandom;
  take_look(label);
  label.display = kCadNominals;
  return true;
}

}  // namespace

std::string label_name(const CadFeatureRec& feature) {
  return with_prefix(kLabelPrefix, without_prefix(feature.name));
}

CadFeatureRec InitPlotFeatureName(const CadFeatureRec& feature, std::optional<Vec3> place) {
  CadFeatureRec label;
  label.name = label_name(feature);
  label.id = kCadNameLabel;
  label.comm_opt_num = op::kCadnameFeature;
  label.display = kCadNominals;
  take_look(label);
  (place ? *place : default_place(feature) + nudge()).copy_to(label.text.position);
  label.text.text = without_prefix(feature.name);
  label.text.placed_by_default = !place;
  label.text.nudge = state().labels.CadNameRandom;
  return label;
}

int CadUpdateDisplayName(const CadFeatureRec& feature, int display, bool draw) {
  if (feature.id == kCadText) return 0;
  CadFeatureRec before, label;
  if (load(label_name(feature), before) == kOk) {
    label = before;
    if (!bring_up_to_date(feature, display, label)) return 0;
  } else {
    if (display == kHideLabel) return 0;
    label = InitPlotFeatureName(feature);
  }
  if (const int error = store(label)) return error;
  if (draw) {
    erase(before);
    CadDisplayFeature(label);
  }
  return 1;
}

}  // namespace qt7::cad
