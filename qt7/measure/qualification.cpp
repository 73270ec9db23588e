#include "qt7/measure/qualification.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/machine.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

enum QualificationEnds { kBegins = 0, kEnds = 1 };

struct Qualification {
  FixedText<25> QualTipName;
  FeatureRec QualRelateSphere;  // without a name: none
  double ball_radius = 0, hole_radius = 0;
  bool automatic = false;               // the machine has taken the hits, the pole's first
  std::optional<TipRecord> tip_before;  // until the qualification is settled
} state;

int begin(Co& co) {
  if (const int error = request(CCSAVESTARTWRIST)) return error;
  if (const int error = StartCurFeat(co, true, measuring_command(co.comm_opt_num)->minimum_hits))
    return error;
  if (const int error = tip_qualstate(kBegins)) return error;
  Misc.seed = {};
  state.tip_before = cv()->tip.data;
  tip_compensate(false);
  cv()->tip.data.vectcomp = state.automatic = false;
  return 0;
}

// The first error, but the qualification ends in any case.
int end(int result) {
  const int ended = tip_qualstate(kEnds);
  return result ? result : ended;
}

// When none came of it, the current tip is as it was, with its table of effective diameters.
int settle(int result) {
  TipRecord& tip = cv()->tip.data;
  const auto before = std::exchange(state.tip_before, std::nullopt);
  if (result && before && before->rname == tip.rname) tip = *before;
  return result;
}

// An error that the program went on from has put the tip back. Hits that were taken since then have
// its offset, and don't fit the others.
int take_up_again() {
  if (qualification_is_open()) return 0;
  FeatureHits hits;
  if (const int error = take_hits(hits)) return error;
  for (const SetPoint& hit : std::span<SetPoint>(hits))
    if (hit.tip_address != kNotCompensated) return kErrNoHandler;
  state.tip_before = cv()->tip.data;
  cv()->tip.data.vectcomp = state.automatic;
  return 0;
}

int read_related_sphere(const Co& co) {
  state.QualRelateSphere = {};
  if (co.ar[0].ArgError != 0 || co.ar[0].arg.empty()) return 0;
  return GetFeatData(co.ar[0].arg, 0, kSphere, state.QualRelateSphere);
}

int start_sphere_qualification(Co& co) {
  const bool new_tip = co.comm_opt_num == op::kQualifyNewTip;
  if (new_tip)
    if (const int error = tip_qualsetup(kCheckReference)) return error;
  state.QualTipName = co.Label;
  state.QualRelateSphere = {};
  if (new_tip)
    if (const int error = read_related_sphere(co)) return error;
  if (const int error = begin(co)) return error;
  SphereStart start{.keep_frame = true};
  const int result = take_sphere_hits(co, start);
  if (result == 0 && !start.by_hand)
    cv()->tip.data.vectcomp = state.automatic = CanDoDCC('X') == 0 && CanDoDCC('P') == 0;
  return result ? settle(end(result)) : 0;
}

int finish_sphere_qualification(Co& co) {
  if (const int error = take_up_again()) return error;
  const bool new_tip = co.comm_opt_num == op::kQualifyNewTip;
  state.QualTipName = CurFeat.name;
  FeatureHits hits;
  int result = take_hits(hits);
  // The pole's hit is for the table of effective diameters, not for the sphere.
  FeatureHits around = hits;
  std::span<SetPoint> of_sphere = around;
  if (new_tip && state.automatic && !of_sphere.empty()) of_sphere = of_sphere.subspan(1);
  if (result == 0) result = request(CCSAVEENDWRIST);
  if (result == 0) result = sphere_meas(false, Misc.seed, of_sphere, CurFeat);
  if (result == 0) result = UpdateFeatureFile(CurFeat);
  result = end(result);
  if (result) return result;

  double* direction = cv()->tip.data.qualdir;
  if (state.automatic)
    std::copy_n(Misc.seed.ijk, 3, direction);
  else if (m_normvect((Vec3(hits.at[0].xyz) - Vec3(CurFeat.xyz)).v, direction) != 0)
    return kErrDegenerate;
  if (!new_tip) return 0;
  if (state.QualRelateSphere.name.empty())
    return tip_new(kTempTip, state.QualTipName, hits, CurFeat);
  return tip_relate(kTempTip, state.QualTipName, hits, CurFeat, state.QualRelateSphere);
}

int start_location(Co& co) {
  if (reference_is_settled()) return kErrSphereLocated;
  vtalk.probetype = 0;
  if (const int error = request(CCCHANGEPROBE)) return error;
  if (const int error = StartCurFeat(co, true, 1)) return error;
  double diameters[2];
  if (const int error = GetNewUnits(co, 0, kLength, diameters)) return error;
  state.ball_radius = diameters[0] / 2;
  state.hole_radius = diameters[1] / 2;
  if (const int error = tip_qualstate(kBegins)) return error;
  state.tip_before = cv()->tip.data;
  tip_compensate(false);
  return 0;
}

int finish_location() {
  FeatureHits hits;
  int result = end(take_hits(hits));
  if (result == 0) result = tip_locate(state.ball_radius, state.hole_radius, hits, CurFeat);
  if (result) return result;
  TipBlock& tip = cv()->tip;
  tip.firstqual = 1;
  tip.refsphdia = 2 * state.ball_radius;
  a_part2mach(CurFeat.xyz, true, cv()->head_alignment, tip.refsph);
  tip_qualsetup(kDiameterKnown | kOffsetKnown);
  return UpdateFeatureFile(CurFeat);
}

int start_taper(Co& co) {
  if (const int error = tip_qualsetup(kCheckReference)) return error;
  state.QualTipName = co.Label;
  return begin(co);
}

int finish_taper() {
  if (const int error = take_up_again()) return error;
  state.QualTipName = CurFeat.name;
  Misc.seed = {};
  FeatureHits hits;
  int result = take_hits(hits);
  FeatureHits fitted = hits;
  if (result == 0) result = request(CCSAVEENDWRIST);
  if (result == 0) result = cone_meas(true, Misc.seed, fitted, CurFeat);
  if (result == 0) result = UpdateFeatureFile(CurFeat);
  result = end(result);
  return result ? result : tip_taper(kTempTip, state.QualTipName, hits, CurFeat);
}

}  // namespace

bool qualification_is_open() { return state.tip_before.has_value(); }

void abandon_qualification() {
  tip_qualstate(kEnds);
  (void)settle(kErrAborted);
}

// QUALIFY/NEW_TIP
int N_38190(Co& co, int done) {
  if (done) return settle(finish_sphere_qualification(co));
  return start_sphere_qualification(co);
}
// QUALIFY/ONE_TIP
int N_38191(Co& co, int done) { return N_38190(co, done); }
// QUALIFY/LOCATE
int N_38192(Co& co, int done) { return done ? settle(finish_location()) : start_location(co); }
// QUALIFY/TAPER
int N_38193(Co& co, int done) { return done ? settle(finish_taper()) : start_taper(co); }

}  // namespace qt7
