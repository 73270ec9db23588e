#include "qt7/cad/model/state.h"

#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::cad {
namespace {

State the_state;
Activity the_activity;

template <typename Convert>
Vec3 each(const Vec3& point, Convert convert) {
  return {convert(point[0]), convert(point[1]), convert(point[2])};
}

}  // namespace

State& state() { return the_state; }
Activity& activity() { return the_activity; }

void InitCadData() {
  the_state = {};
  the_state.CadUnits = cv()->inch;
}

char WhichCadPrefix() {
  if (the_state.CadNomAct == kCadNominals) return kNominalPrefix;
  return the_state.CadNomAct == kCadMeasured ? kMeasuredPrefix : kAnyPrefix;
}

Defaults& defaults_of(char prefix) { return the_state.CadNomActCo[prefix == kMeasuredPrefix]; }

Vec3 into(const AlignRec& alignment, const Vec3& outer, Quantity quantity) {
  Vec3 inner;
  a_mach2part(outer.v, quantity, alignment, inner.v);
  return inner;
}

Vec3 out_of(const AlignRec& alignment, const Vec3& inner, Quantity quantity) {
  Vec3 outer;
  a_part2mach(inner.v, quantity, alignment, outer.v);
  return outer;
}

Vec3 MapToDisplayed(const Vec3& stored, Quantity quantity) {
  return into(the_state.CadAlign, stored, quantity);
}

Vec3 MapFromDisplayed(const Vec3& displayed, Quantity quantity) {
  return out_of(the_state.CadAlign, displayed, quantity);
}

bool displayed_is_mirrored() {
  Vec3 axes[3];
  for (int i = 0; i < 3; ++i) {
    axes[i][i] = 1;
    axes[i] = MapToDisplayed(axes[i], kAsDirection);
  }
  return dot(cross(axes[0], axes[1]), axes[2]) < 0;
}

double CadStored2Display1(double length_mm) {
  return cv()->inch ? length_mm / kMmPerInch : length_mm;
}

double CadDisplayed2Store1(double length) { return cv()->inch ? length * kMmPerInch : length; }

Vec3 CadStored2Display3(const Vec3& stored, Quantity quantity) {
  const Vec3 displayed = MapToDisplayed(stored, quantity);
  return quantity == kAsPoint ? each(displayed, CadStored2Display1) : displayed;
}

Vec3 CadDisplayed2Store3(const Vec3& displayed, Quantity quantity) {
  return MapFromDisplayed(quantity == kAsPoint ? each(displayed, CadDisplayed2Store1) : displayed,
                          quantity);
}

Vec3 MapToView(const Vec3& displayed, Quantity quantity) {
  return into(the_state.view.CadView, displayed, quantity);
}

Vec3 MapFromView(const Vec3& in_view, Quantity quantity) {
  return out_of(the_state.view.CadView, in_view, quantity);
}

Vec3 stored_to_view(const Vec3& stored, Quantity quantity) {
  return MapToView(CadStored2Display3(stored, quantity), quantity);
}

Vec3 machine_to_stored(const Vec3& machine, Quantity quantity) {
  return MapFromDisplayed(into(cv()->part_alignment, machine, quantity), quantity);
}

Vec3 stored_to_machine(const Vec3& stored, Quantity quantity) {
  return out_of(cv()->part_alignment, MapToDisplayed(stored, quantity), quantity);
}

}  // namespace qt7::cad
