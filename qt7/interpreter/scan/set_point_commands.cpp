#include "qt7/interpreter/scan/set_point_commands.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

constexpr int kReplaceQuestion = 102;

std::string_view given_name(const Co& co) {
  return co.ar[0].ArgError == 0 ? co.ar[0].arg.view() : std::string_view();
}

// BUFFER/SAVE
int N_36901(Co& co, int) {
  std::string_view name = given_name(co);
  if (name.empty() && co.LabelStatus == 0) name = co.Label;
  if (name.empty()) name = CurFeat.name;
  return WriteSetPoint(name, learning() ? kReplaceQuestion : 0);
}

// BUFFER/START
int N_36902(Co& co, int) {
  const int result = StartMultBuffer(given_name(co));
  if (result == kErrRefused) co.ar[0].ArgError = kErrRefused;
  return result;
}

// BUFFER/END
int N_36903(Co&, int) { return CloseMultBuffer(); }

}  // namespace

void register_set_point_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kBufferSave, N_36901}, {op::kBufferStart, N_36902}, {op::kBufferEnd, N_36903}};
  add_handlers(kRows);
}

// From the ball's centre to the surface that it touched.
int compensate_hit(SetPoint& hit) {
  FeatureRec point;
  point.id = kPoint;
  return tip_UseVCptbuff({&hit, 1}, point);
}

void remember_compensation(FeatureRec& feature, const SetPoint& hit, bool compensated) {
  SetProbeCompInfo(feature, hit.tip_address, hit.diameter_selector, compensated, hit.table_angle);
}

}  // namespace qt7
