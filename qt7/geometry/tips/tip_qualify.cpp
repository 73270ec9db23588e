#include "qt7/geometry/tips/tip_qualify.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"

namespace qt7 {
namespace {

constexpr double kLeastDiameterForTable = 0.001;

struct Qualification {
  int known = 0;          // ReferenceKnown bits
  bool recalled = false;  // it came with the tips
  bool taking_hits = false;
  // What applied before the hits.
  int32_t table_state = 0, comp = 0, volcomp = 0, temperature = 0, tip_address = 0;
};
Qualification state;

void trace_vector(const char* name, const double v[3]) {
  lprintf(trace::kTip, "%s = %lf %lf %lf\n", name, v[0], v[1], v[2]);
}

// Puts the tip back as it was, unless it was qualified.
class TipGuard {
 public:
  int finish(const char* operation, int result) {
    if (result < 0) cv()->tip = before_;
    lprintf(trace::kTip, ">> %s: RetVal = %d\n", operation, result);
    return result;
  }

 private:
  const TipBlock before_ = cv()->tip;
};

// The reference sphere is no warm part.
class WithoutTemperature {
 public:
  WithoutTemperature() = default;
  WithoutTemperature(const WithoutTemperature&) = delete;
  ~WithoutTemperature() { cv()->temperature_switch = before_; }

 private:
  const int32_t before_ = std::exchange(cv()->temperature_switch, 0);
};

// Tips and the reference sphere are known in the machine's own coordinates, so they stay true when
// the head alignment changes. While this lasts there is none.
class InOwnCoordinates {
 public:
  explicit InOwnCoordinates(std::span<SetPoint> hits) {
    for (SetPoint& hit : hits) hit = (*this)(hit);
    Misc.seed = (*this)(seed_);
    cv()->head_alignment.state = 0;
  }
  ~InOwnCoordinates() {
    cv()->head_alignment = head_;
    if (head_.state == 1) Misc.seed = seed_;
  }

  template <typename Placed>
  Placed operator()(Placed item) const {
    a_part2mach(item.xyz, true, head_, item.xyz);
    a_part2mach(item.ijk, false, head_, item.ijk);
    return item;
  }

 private:
  const AlignRec head_ = cv()->head_alignment;
  const FeatureRec seed_ = Misc.seed;
  const WithoutTemperature cold_;
};

// Hits were taken without the tip's offset, so the machine's errors are those at another place.
int correct_hit(SetPoint& hit, const double tip_offset[3]) {
  const Vec3 taken = hit.xyz;
  return the_station().dovolcomp(taken.v, 0, tip_offset, 0, hit.xyz);
}

int tip_calc(std::span<SetPoint> hits, FeatureRec& sphere) {
  const TipRecord& tip = cv()->tip.data;
  const std::size_t first = tip.vectcomp && !hits.empty() ? 1 : 0;
  for (std::size_t i = first; i < hits.size(); ++i) {
    const Vec3 before = hits[i].xyz;
    if (const int bad = correct_hit(hits[i], tip.xyz); bad < 0) return bad;
    const int number = static_cast<int>(i);
    lprintf(trace::kTip, "%s: PT[%2d] BEF = %lf %lf %lf\n", "tip_calc", number, before[0],
            before[1], before[2]);
    lprintf(trace::kTip, "%s: PT[%2d] AFT = %lf %lf %lf\n", "tip_calc", number, hits[i].xyz[0],
            hits[i].xyz[1], hits[i].xyz[2]);
  }
  sphere = {};
  return sphere_meas(false, Misc.seed, hits.subspan(first), sphere);
}

void keep_fit(const FeatureRec& fit, TipRecord& tip) {
  std::copy_n(fit.xyz, 3, tip.ram);
  tip.formerr = fit.form;
  tip.stddev = fit.sdev;
  tip.mindev = fit.dmin;
  tip.maxdev = fit.dmax;
  tip.meandev = fit.dmean;
  tip.npts = fit.pts;
  tip.minidx = fit.minpt;
  tip.maxidx = fit.maxpt;
}

// The first tip has shown where the reference sphere is. Tips qualified on another one are worth
// nothing now: it takes their place.
void locate_reference(const double seen[3]) {
  TipBlock& current = cv()->tip;
  M_addvect(current.refsph, seen, current.refsph);
  current.firstqual = 1;
}

int store_tip(std::string_view file, std::string_view name, bool new_reference) {
  const int result = new_reference ? tip_write_alone(file, name) : tip_write(file, name);
  if (result == kOk) {
    cv()->tip.comp = 1;
    tip_StandList(kProbeValues);
    state.recalled = false;
  }
  return result;
}

// A file's first tip tells where the reference sphere stands when the file is associated.
bool is_first_tip(std::string_view file, std::string_view name) {
  FileHead head;
  TipRecord place;  // the name's record, or the one prepared for it
  (void)f_ReadRecName(file, name, kTipFile, head, &place);
  return place.rbyteoffset == int32_t{sizeof head};
}

int tip_saveinfo(std::string_view file, std::string_view name, std::span<const SetPoint> hits,
                 const FeatureRec& sphere, bool new_reference) {
  if (!new_reference)
    if (const int bad = tip_update(file); bad < 0) return bad;
  TipRecord& tip = cv()->tip.data;
  const bool first = new_reference || is_first_tip(file, name);
  tip.qualrefdia = first ? cv()->tip.refsphdia : 0;
  std::fill_n(tip.shaftvec, 3, 0.0);
  std::fill_n(tip.apex, 3, 0.0);
  tip.taper = 0;
  tip.angle = 0;
  tip.prbdia = sphere.scn[1] - cv()->tip.refsphdia;
  keep_fit(sphere, tip);
  if (!(tip.prbdia > kLeastDiameterForTable)) tip.vectcomp = 0;
  int result = kOk;
  if (tip.vectcomp) {
    result = tip_DoVC(hits, sphere);
    std::copy_n(Misc.seed.ijk, 3, tip.qualdir);
  } else {
    std::copy_n(hits.front().xyz, 3, tip.qualdir);
    result = line_2points(sphere.xyz, tip.qualdir);
  }
  return result < 0 ? result : store_tip(file, name, new_reference);
}

// Where the shaft's line crosses the hits' normals moves along a conical tip from hit to hit.
struct TaperFit {
  FeatureRec cone;  // at the reference sphere's centre, in the direction of the shaft
  double first_delta = 0;
};

int tip_tapercalc(const double apex[3], double to_sphere, std::span<SetPoint> hits,
                  const FeatureRec& first_cone, TaperFit& fit) {
  const double half_angle = first_cone.scn[2] / 2;
  for (auto hit = hits.rbegin(); hit != hits.rend(); ++hit) {
    const double along = length(Vec3(first_cone.xyz) - Vec3(hit->xyz)) / std::cos(half_angle);
    fit.first_delta = along - to_sphere;
    const Vec3 offset = Vec3(apex) + fit.first_delta * Vec3(first_cone.ijk);
    if (const int bad = correct_hit(*hit, offset.v); bad < 0) return bad;
  }
  fit.cone = {};
  Misc.seed = {};
  const int result = cone_meas(true, Misc.seed, hits, fit.cone);
  if (result == kOk) {
    const Vec3 shaft = -Vec3(fit.cone.ijk);
    const double distance = cv()->tip.refsphdia / 2 / std::sin(fit.cone.scn[2] / 2);
    shaft.copy_to(fit.cone.ijk);
    (Vec3(fit.cone.xyz) + distance * shaft).copy_to(fit.cone.xyz);
  }
  lprintf(trace::kTip, ">> %s: FIRSTDELTA = %lf; RetVal = %d\n", "tip_tapercalc", fit.first_delta,
          result);
  return result;
}

int tip_tapersaveinfo(std::string_view file, std::string_view name, const FeatureRec& cone,
                      bool new_reference) {
  TipRecord& tip = cv()->tip.data;
  std::copy_n(cone.ijk, 3, tip.shaftvec);
  tip.prbdia = 0;
  tip.qualrefdia = 0;
  tip.taper = 1;
  tip.angle = cone.scn[2];
  tip.vectcomp = 0;
  keep_fit(cone, tip);
  M_addvect(tip.ram, tip.xyz, tip.qualdir);
  const int result = line_2points(cv()->tip.refsph, tip.qualdir);
  return result < 0 ? result : store_tip(file, name, new_reference);
}

}  // namespace

void reset_qualification() { state = {}; }

int tip_qualsetup(int code) {
  if (code == kForgetReference) state.known = 0;
  if (code != kCheckReference) {
    state.known |= code & (kDiameterKnown | kOffsetKnown);
    return kOk;
  }
  constexpr int kResults[] = {kErrNoReference, kErrReferenceOffset, kErrReferenceDiameter, kOk};
  return kResults[state.known];
}

void reference_came_with_tips() { state.recalled = true; }

bool reference_is_settled() {
  if (std::exchange(state.recalled, false)) {
    cv()->tip.firstqual = 0;
    tip_qualsetup(kForgetReference);
  }
  return cv()->tip.firstqual;
}

int tip_qualstate(int ends) {
  if (state.taking_hits != (ends != 0)) return kOk;
  StatusSegment& status = *cv();
  if (!ends) {
    state.table_state = std::exchange(status.table_alignment.state, 0);
    state.comp = std::exchange(status.tip.comp, 0);
    state.volcomp = std::exchange(status.volcomp_switch, 0);
    state.temperature = std::exchange(status.temperature_switch, 0);
    state.tip_address = status.tip.data.rbyteoffset;
  } else {
    status.table_alignment.state = state.table_state;
    status.tip.comp = state.comp;
    status.volcomp_switch = state.volcomp;
    status.temperature_switch = state.temperature;
    // The hits are taken without compensation, which a failed qualification would leave off.
    int32_t& address = status.tip.data.rbyteoffset;
    if (address == kNotCompensated) address = state.tip_address;
  }
  state.taking_hits = !ends;
  return kOk;
}

int tip_new(std::string_view file, std::string_view name, std::span<SetPoint> hits,
            const FeatureRec& seen) {
  lprintf(trace::kTip, "<< tip_new\n");
  const InOwnCoordinates own(hits);
  const FeatureRec sphere = own(seen);
  TipGuard guard;
  TipBlock& current = cv()->tip;
  int result = tip_qualsetup(kCheckReference);
  if (result < 0) return guard.finish("tip_new", result);
  FeatureRec fit;
  const bool new_reference = !current.firstqual;
  if (!new_reference) {
    result = the_station().dovoloffset(current.refsph, sphere.xyz, current.data.xyz);
    trace_vector("tip_new: ROUGHOFFSET", current.data.xyz);
    if (result >= 0) result = tip_calc(hits, fit);
    if (result >= 0) M_subvect(current.refsph, fit.xyz, current.data.xyz);
    trace_vector("RefSph         ", current.refsph);
    trace_vector("QSphere        ", sphere.xyz);
    trace_vector("tip_new: FINALOFFSET", current.data.xyz);
    trace_vector("Sphere         ", fit.xyz);
  } else {
    std::copy_n(current.refsph, 3, current.data.xyz);
    result = tip_calc(hits, fit);
    if (result >= 0) locate_reference(fit.xyz);
  }
  if (result >= 0) result = tip_saveinfo(file, name, hits, fit, new_reference);
  return guard.finish("tip_new", result);
}

int tip_relate(std::string_view file, std::string_view name, std::span<SetPoint> hits,
               const FeatureRec& seen, const FeatureRec& measured) {
  lprintf(trace::kTip, "<< tip_relate\n");
  const InOwnCoordinates own(hits);
  const FeatureRec sphere = own(seen), measured_sphere = own(measured);
  TipGuard guard;
  const int missing = tip_qualsetup(kCheckReference);
  if (missing != kOk && missing != kErrReferenceOffset)
    return guard.finish("tip_relate", kErrReferenceDiameter);
  double* offset = cv()->tip.data.xyz;
  M_subvect(measured_sphere.xyz, sphere.xyz, offset);
  FeatureRec fit;
  int result = tip_calc(hits, fit);
  if (result >= 0) {
    M_subvect(measured_sphere.xyz, fit.xyz, offset);
    result = tip_saveinfo(file, name, hits, fit, false);
  }
  return guard.finish("tip_relate", result);
}

int tip_taper(std::string_view file, std::string_view name, std::span<SetPoint> hits,
              const FeatureRec& fitted) {
  lprintf(trace::kTip, "<< tip_taper\n");
  const InOwnCoordinates own(hits);
  const FeatureRec cone = own(fitted);
  TipGuard guard;
  TipBlock& current = cv()->tip;
  int result = tip_qualsetup(kCheckReference);
  const double sine = std::sin(cone.scn[2] / 2);
  if (result == kOk && !(sine > D_EN06)) result = kErrConeFit;
  if (result < 0) return guard.finish("tip_taper", result);

  // The hits' cone has its apex this far from the reference sphere's centre.
  const double to_sphere = current.refsphdia / 2 / sine;
  const Vec3 seen = Vec3(cone.xyz) - to_sphere * Vec3(cone.ijk);
  lprintf(trace::kTip, "%s: firstqual = %d; LEN = %lf; ApexRefSphComp = %lf %lf %lf\n", "tip_taper",
          current.firstqual, to_sphere, seen[0], seen[1], seen[2]);
  double* apex = current.data.apex;
  TaperFit fit;
  const bool new_reference = !current.firstqual;
  if (!new_reference) {
    result = the_station().dovoloffset(current.refsph, seen.v, apex);
    if (result >= 0) result = tip_tapercalc(apex, to_sphere, hits, cone, fit);
  } else {
    std::copy_n(current.refsph, 3, apex);
    result = tip_tapercalc(apex, to_sphere, hits, cone, fit);
    if (result >= 0) locate_reference(fit.cone.xyz);
  }
  if (result >= 0) {
    (Vec3(apex) - fit.first_delta * Vec3(fit.cone.ijk)).copy_to(current.data.xyz);
    result = tip_tapersaveinfo(file, name, fit.cone, new_reference);
  }
  return guard.finish("tip_taper", result);
}

int tip_locate(double ball_radius, double hole_radius, std::span<SetPoint> hits,
               FeatureRec& sphere) {
  lprintf(trace::kTip, "<< tip_locate\n");
  if (hits.empty()) return kErrTooFewHits;
  const double square = ball_radius * ball_radius - hole_radius * hole_radius;
  if (!(square >= 0)) {
    error_details().system_error = EDOM;
    return kErrSystem;
  }
  SetPoint& hit = hits.front();
  const WithoutTemperature cold;
  const Vec3 above_hole = {0, 0, std::sqrt(square)};
  a_part2mach(hit.xyz, true, cv()->head_alignment, hit.xyz);
  Vec3 corrected;
  const int result =
      the_station().dovolcomp(hit.xyz, hit.table_angle, above_hole.v, 0, corrected.v);
  if (result < 0) return result;
  Vec3 rise;
  a_mach2part(above_hole.v, false, cv()->head_alignment, rise.v);
  (corrected - rise).copy_to(sphere.xyz);
  sphere.pts = 1;
  sphere.scn[0] = ball_radius;
  sphere.scn[1] = 2 * ball_radius;
  sphere.id = kSphere | kOutside;
  return kOk;
}

}  // namespace qt7
