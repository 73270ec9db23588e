#include "qt7/measure/older_commands.h"

#include <cmath>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/fits/flatness.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/measure/align_commands.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/measure/qualification.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/roles/argument_defaults.h"

namespace qt7 {
namespace {

constexpr int kNoStandardFeature = 2;  // mode of GetFeatData

// TIPQUAL/TIP
int N_99001(Co& co, int) {
  PrintCo(co);
  std::string name;
  FeatureRec sphere;
  FeatureHits hits;
  if (const int error = tip_name(co, name)) return error;
  if (const int error = tip_qualsetup(kCheckReference)) return error;
  if (const int error = GetFeatData(co.ar[1].arg, kNoStandardFeature, kUncompensatedSphere, sphere))
    return error;
  if (const int error = check_hits_are_of(sphere)) return set_status(co, 1, error);
  if (const int error = take_hits(hits)) return error;
  if (const int error = tip_new(kTempTip, name, hits, sphere)) return error;
  if (sphere.name == name) return kOk;
  sphere.name = name;
  sphere.FeatOffset = -1;
  return UpdateFeatureFile(sphere);
}

// TIPQUAL/RELATE
int N_99002(Co& co, int) {
  PrintCo(co);
  std::string name;
  FeatureRec measured, reference;
  FeatureHits hits;
  if (const int error = tip_name(co, name)) return error;
  if (const int error =
          GetFeatData(co.ar[1].arg, kNoStandardFeature, kUncompensatedSphere, measured))
    return error;
  if (const int error = GetFeatData(co.ar[2].arg, kNoStandardFeature, kSphere, reference))
    return error;
  if (const int error = check_hits_are_of(measured)) return set_status(co, 1, error);
  if (const int error = take_hits(hits)) return error;
  return tip_relate(kTempTip, name, hits, measured, reference);
}

// TIPQUAL/ROTATE
int N_99003(Co& co, int) {
  PrintCo(co);
  double degrees = 0;
  FeatureRec axis;
  if (const int error = GetDoubleNull(co, 0, kAngleFirst, 0, degrees)) return error;
  if (const int error = GetFeatData(co.ar[1].arg, 0, kHasDirection, axis)) return error;
  if (const int error = turn_alignment(co, degrees, axis)) return set_status(co, 1, error);
  BuildStdAlign();
  return kOk;
}

// TIPQUAL/DIAMETER
int N_99005(Co& co, int) {
  PrintCo(co);
  double diameter = 0;
  if (const int error = GetDoubleNull(co, 0, kLength, 0, diameter)) return error;
  if (reference_is_settled()) return kOk;
  cv()->tip.refsphdia = diameter;
  the_argument_defaults().SaveArgDefD(diameter, kLength, kRememberedSphereDiameter);
  tip_qualsetup(kDiameterKnown);
  return kOk;
}

// TIPQUAL/POSITION
int N_99006(Co& co, int) {
  PrintCo(co);
  double values[3], offsets[3] = {};
  for (int i = 0; i < 3; ++i)
    if (const int error = GetDoubleNull(co, i, kLength, 0, values[i])) return error;
  if (const int error = the_station().comp_offsets(offsets)) return error;
  if (reference_is_settled()) return kOk;
  for (int i = 0; i < 3; ++i) {
    cv()->tip.refsph[i] = values[i] - offsets[i];
    the_argument_defaults().SaveArgDefD(values[i], kLength, kRememberedTipOffset + i);
  }
  tip_qualsetup(kOffsetKnown);
  return kOk;
}

// TRACE/MASK
int N_99004(Co& co, int) {
  PrintCo(co);
  const int64_t bits = co.ar[0].u.i;
  if (bits > 0)
    debuglevel |= bits;
  else
    debuglevel &= bits == 0 ? 0 : ~-bits;
  return kOk;
}

// TRACE/DEVICE
int N_99501(Co& co, int) {
  PrintCo(co);
  int device = 0;
  if (const int error = CanWrite(co, 0, device)) return error;
  if (device != kTextArea) files().LastWriteFD = device;
  return kOk;
}

// DEVIATION/STRAIGHT and the other form errors
int N_80382(Co& co, int) {
  constexpr int32_t kSizeOnly = 8;
  FeatureRec feature;
  if (const int error = GetFeatData(co.ar[0].arg, 0, 0, feature)) return set_status(co, 0, error);
  if (const int error = StartCurFeat(co, false, 0)) return error;
  double form = std::abs(feature.dmax - feature.dmin);
  if (co.comm_opt_num == op::kDeviationFlat && given(co, 1) && co.ar[1].u.i == 1) {
    std::vector<SetPoint> hits;
    int error = surface_hits(feature, hits);
    if (error == kOk) error = Flatness(hits, feature, form);
    if (error) return set_status(co, 1, error);
  }
  CurFeat.form = CurFeat.scn[0] = CurFeat.scn[1] = form;
  CurFeat.id = kSizeOnly;
  return UpdateFeatureFile(CurFeat);
}

}  // namespace

int tip_name(const Co& co, std::string& name) {
  name = co.ar[0].arg.str();
  // A tip's sphere is stored under its name.
  if (FeatureRec found; FindFeature(name, found) != kOk || is_feature(found.id)) return kOk;
  double number = 0;
  if (const int error = expr(name, number)) return error;
  name = std::to_string(cut_number(number));
  return kOk;
}

void register_older_measuring_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kTipqualTip, N_99001},        {op::kTipqualRelate, N_99002},
      {op::kTipqualRotate, N_99003},     {op::kTraceMask, N_99004},
      {op::kTipqualDiameter, N_99005},   {op::kTipqualPosition, N_99006},
      {op::kTipqualSphere, N_38190},     {op::kTraceDevice, N_99501},
      {op::kDeviationStraight, N_80382}, {op::kDeviationFlat, N_80382},
      {op::kDeviationRound, N_80382},    {op::kDeviationCylindric, N_80382},
      {op::kDeviationConic, N_80382},    {op::kDeviationSpheric, N_80382}};
  add_handlers(kRows);
}

}  // namespace qt7
