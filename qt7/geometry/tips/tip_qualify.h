// Qualification: a tip's offset and effective diameter from hits on the reference sphere.
//
// The first tip, whose offset is known, locates the sphere; each further one gets its offset from
// where it sees the sphere. A tip that could not be qualified leaves the current one as it was.
#pragma once
#include <span>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

enum ReferenceKnown { kCheckReference = -1, kForgetReference, kDiameterKnown, kOffsetKnown };
// Notes what has been entered (both: 3), forgets it, or checks that nothing is missing.
int tip_qualsetup(int code);

// Recalled tips bring their sphere. Until one of them is qualified on it, another one may be
// entered or located, and all of them must be qualified again.
void reference_came_with_tips();
bool reference_is_settled();  // asked in front of that: the former one is forgotten unless it is

// While hits are taken for a qualification, neither tip offset nor table alignment nor volumetric
// compensation apply. 0 begins, 1 ends.
int tip_qualstate(int ends);
void reset_qualification();

// sphere: fitted to the hits as they were taken. Without a table of effective diameters all hits
// count, else the first is the pole's.
[[nodiscard]] int tip_new(std::string_view file, std::string_view name, std::span<SetPoint> hits,
                          const FeatureRec& sphere);
// On a sphere that was measured with another tip.
[[nodiscard]] int tip_relate(std::string_view file, std::string_view name, std::span<SetPoint> hits,
                             const FeatureRec& sphere, const FeatureRec& measured_sphere);
// A conical tip; cone: fitted to the hits.
[[nodiscard]] int tip_taper(std::string_view file, std::string_view name, std::span<SetPoint> hits,
                            const FeatureRec& cone);

// The reference sphere from one touch of a ball that rests in a hole.
[[nodiscard]] int tip_locate(double ball_radius, double hole_radius, std::span<SetPoint> hits,
                             FeatureRec& sphere);

}  // namespace qt7
