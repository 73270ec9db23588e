#include "qt7/cad/measured/alignment.h"

#include "qt7/cad/view/drawing.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/alignment/axis_order.h"
#include "qt7/geometry/construct/projection.h"

namespace qt7::cad {
namespace {

constexpr char kSavedPrefix = 'c';  // beside the part's alignment of that name

// One that is switched off counts as none.
AlignRec& switched_on() {
  AlignRec& alignment = state().CadAlign;
  if (alignment.state == 0) alignment = kNoAlignment;
  alignment.state = 1;
  return alignment;
}

}  // namespace

int CadAlignDraw(const Vec3& normal, const Vec3& direction, const Vec3& origin,
                 std::string_view axes) {
  std::array<int, 3> place, sign;
  const int order = FindXYZ(axes, place, sign);
  if (order != kOk && order != kErrAxisCompleted) return order;
  if (length(normal) == 0) return kErrNoDirection;
  Vec3 anywhere, along = direction;
  if (const int error = proj_lineplane(anywhere.v, along.v, normal.v, 0)) return error;
  const Vec3 rows[3] = {along, cross(normal, along), normal};
  AlignRec& alignment = switched_on();
  origin.copy_to(alignment.origin);
  for (int axis = 0; axis < 3; ++axis)
    for (int i = 0; i < 3; ++i)
      alignment.matrix[i][axis] = sign[place[axis]] * rows[place[axis]][i];
  return CadRedraw(true);
}

int CadAlignSave(std::string_view file, std::string_view name) {
  if (!has_model() || state().CadAlign.state == 0) return kOk;
  return align_write(file, with_prefix(kSavedPrefix, name), 0, kPartAlignmentFile,
                     state().CadAlign);
}

int CadAlignRecall(std::string_view file, std::string_view name) {
  if (!has_model()) return kOk;
  AlignRec saved;
  if (align_read(file, with_prefix(kSavedPrefix, name), kPartAlignmentFile, saved) == kOk)
    state().CadAlign = saved;
  return CadRedraw(true);
}

int CadAlignState(bool on) {
  if (!has_model() || std::exchange(state().CadAlign.state, on) == on) return kOk;
  return CadRedraw(true);
}

int CadAlignTranslate(const Vec3& displayed_mm) {
  if (!has_model()) return kOk;
  AlignRec& alignment = switched_on();
  MapFromDisplayed(displayed_mm, kAsPoint).copy_to(alignment.origin);
  return CadRedraw(true);
}

int CadAlignRotate(double degrees, const FeatureRec& axis) {
  double rotation[3][3];
  m_getrotmat(degrees, largest_component(axis.ijk), rotation);
  AlignRec& alignment = switched_on();
  m_matmult(alignment.matrix, rotation, alignment.matrix);
  return CadRedraw(true);
}

}  // namespace qt7::cad
