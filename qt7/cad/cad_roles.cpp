#include "qt7/cad/cad_roles.h"

#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/measured/alignment.h"
#include "qt7/cad/measured/copies.h"
#include "qt7/cad/values/values.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/cad/view/marker.h"
#include "qt7/cad/view/picking.h"
#include "qt7/foundation/wiring.h"

namespace qt7::cad {
namespace {

// The interpreter stores the record afterwards.
template <typename Change>
int change_feature(FeatureRec& stored, Change change) {
  const CadFeatureRec before = as_cad_feature(stored);
  CadFeatureRec record = before;
  if (const int error = change(record)) return error;
  erase(before);
  CadDisplayFeature(record);
  stored = std::bit_cast<FeatureRec>(record);
  return kOk;
}

template <typename Change>
int change_table(FeatureRec& stored, Change change) {
  CadTableRec entry = as_cad_table(stored);
  if (const int error = change(entry)) return error;
  stored = std::bit_cast<FeatureRec>(entry);
  return UpdateCadTable(entry);
}

class StoredModel : public CadModel {
 public:
  void InitCadData() override {
    cad::InitCadData();
    activity() = {};
  }

  int CadGetFeatAxisValue(int index, const FeatureRec& record, int subscript,
                          double& value) override {
    return cad::CadGetFeatAxisValue(index, as_cad_feature(record), subscript, value);
  }
  int CadGetTableAxisValue(int index, const FeatureRec& record, int, double& value) override {
    return cad::CadGetTableAxisValue(index, as_cad_table(record), value);
  }
  int CadPutFeatAxisValue(int index, FeatureRec& record, int subscript, double value) override {
    return change_feature(record, [&](CadFeatureRec& feature) {
      return cad::CadPutFeatAxisValue(index, feature, subscript, value);
    });
  }
  int CadPutTableAxisValue(int index, FeatureRec& record, int, double value) override {
    return change_table(
        record, [&](CadTableRec& entry) { return cad::CadPutTableAxisValue(index, entry, value); });
  }
  int StrCadGetFeatAxisValue(int index, const FeatureRec& record, int start,
                             std::string& text) override {
    return cad::StrCadGetFeatAxisValue(index, as_cad_feature(record), start, text);
  }
  int StrCadGetTableAxisValue(int index, const FeatureRec& record, int,
                              std::string& text) override {
    return cad::StrCadGetTableAxisValue(index, as_cad_table(record), text);
  }
  int StrCadPutFeatAxisValue(int index, FeatureRec& record, int start,
                             std::string_view text) override {
    return change_feature(record, [&](CadFeatureRec& feature) {
      return cad::StrCadPutFeatAxisValue(index, feature, start, text);
    });
  }
  int StrCadPutTableAxisValue(int index, FeatureRec& record, int, std::string_view text) override {
    return change_table(record, [&](CadTableRec& entry) {
      return cad::StrCadPutTableAxisValue(index, entry, text);
    });
  }

  int QT7FeatToCad(const FeatureRec& feature) override { return cad::QT7FeatToCad(feature); }
  void QT7FeatToCadIgnore(bool ignore) override { activity().InQT7FeatToCad = ignore; }
  void CadNominalColor(const Co& co, const FeatureRec& feature) override {
    cad::CadNominalColor(co, feature);
  }
  int CadRedraw(bool reset_view) override { return cad::CadRedraw(reset_view); }
  int FlyingProbe(const double point[3], bool from_machine, bool to_display) override {
    return cad::FlyingProbe(point, from_machine, to_display);
  }

  int CadAlignSave(std::string_view file, std::string_view name) override {
    return cad::CadAlignSave(file, name);
  }
  int CadAlignRecall(std::string_view file, std::string_view name) override {
    return cad::CadAlignRecall(file, name);
  }
  int CadAlignState(bool on) override { return cad::CadAlignState(on); }
  int CadAlignTranslate(const double point[3]) override { return cad::CadAlignTranslate(point); }
  int CadAlignRotate(double degrees, const FeatureRec& axis) override {
    return cad::CadAlignRotate(degrees, axis);
  }
  AlignRec CadAlignment() override { return state().CadAlign; }
  void TakeCadAlignment(const AlignRec& alignment) override {
    state().CadAlign = alignment;
    if (has_model()) (void)cad::CadRedraw(true);
  }
};

class ViewedModel : public plot::ShownModel {
 public:
  void CadSetCounterPlane() override {}  // a click lies in the view's own plane, z = 0
  plot::Triple MapFromView(const plot::Triple& in_view) override {
    const Vec3 displayed = cad::MapFromView(in_view.data(), kAsPoint);
    return {displayed[0], displayed[1], displayed[2]};
  }
  int GetFeatureClick(const plot::FeatureClick& click) override {
    return cad::GetFeatureClick(click);
  }
  // Programs take their values from the aligned model also without its picture.
  void InitCadData() override {
    const AlignRec alignment = state().CadAlign;
    cad::InitCadData();
    state().CadAlign = alignment;
  }
};

}  // namespace

CadModel& model() { return only<StoredModel>(); }
plot::ShownModel& shown_model() { return only<ViewedModel>(); }

void register_cad_handlers(PickInWindow pick) {
  register_table_commands();
  register_feature_commands();
  register_change_commands();
  register_name_commands();
  register_show_commands();
  register_view_commands();
  register_model_commands();
  register_pick_commands(pick);
}

}  // namespace qt7::cad
