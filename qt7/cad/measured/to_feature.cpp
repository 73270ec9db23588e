#include "qt7/cad/measured/to_feature.h"

#include "qt7/cad/model/shapes.h"
#include "qt7/store/features/feature_db.h"

namespace qt7::cad {
namespace {

void make_text_variable(std::string_view text, FeatureRec& variable) {
  const FixedText<100> value(text);
  variable.id = kTextVariable;
  std::memcpy(reinterpret_cast<char*>(&variable) + offsetof(FeatureRec, xyz), &value, sizeof value);
}

void set_diameter(double diameter, FeatureRec& feature) {
  feature.scn[0] = diameter / 2;
  feature.scn[1] = diameter;
}

// One between two ends stands on the wider.
void take_cone(const CadFeatureRec& cone, FeatureRec& feature) {
  const CadShape& shape = cone.shape;
  if (cone.comm_opt_num == op::kCadConev) {
    feature.scn[2] = shape.D1 * CCDEGTORAD;
    return;
  }
  set_diameter(std::max(shape.D1, shape.D2), feature);
  if (shape.D2 > shape.D1) block(cone, kSecond).copy_to(feature.xyz);
}

}  // namespace

int CadToFeat(FeatureRec& feature, std::string_view name, std::string_view cad_name, int32_t need) {
  CadFeatureRec record;
  if (const int error = FindCadFeature(cad_name, need, record)) return error;
  feature = {};
  BuildFeature(name, feature);
  if (record.id == kCadText) return make_text_variable(record.text.text, feature), kOk;

  block(record, kFirst).copy_to(feature.xyz);
  axis_of(record).copy_to(feature.ijk);
  switch (record.id) {
    case kCadLine:
      feature.id = kLine;
      return kOk;
    case kCadPoint:  // a measured point's direction leads into the material
      feature.id = kPoint;
      (Vec3() - axis_of(record)).copy_to(feature.ijk);
      return kOk;
    case kCadArc:
    case kCadCylinder:
      feature.id = record.id == kCadArc ? kCircle : kCylinder;
      set_diameter(record.shape.D1, feature);
      return kOk;
    case kCadCone:
      feature.id = kCone;
      take_cone(record, feature);
      return kOk;
    case kCadPlane:
      feature.id = kPlane;
      feature.scn[0] = feature.scn[1] = dot(feature.xyz, feature.ijk);
      return kOk;
    default:
      return kErrBadRequest;
  }
}

}  // namespace qt7::cad
