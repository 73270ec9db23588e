// Bores, shafts and tapers that were touched by hand at a few places: how many come out wrong, and
// how many are refused. Prints the second half of docs/accuracy.md, and the time of a fit as an
// error message.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>

#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/ipc/segments/status_segment.h"
#include "tests/support/hand_hits.h"

namespace {

using namespace qt7;
using reference::HandTouched;
using reference::Push;
using reference::Random;
using reference::Stand;
using reference::Truth;

constexpr int kSets = 2000;
constexpr double kRightSize = 0.02;  // mm
constexpr double kUneven = 0.3;      // of the radius that levels are missed by

struct Count {
  int wrong = 0, refused = 0;
  double furthest_off = 0, seconds = 0;
};

// How far the diameter is off; of a cone what its angle adds to the diameter over the mean radius.
double size_error(int32_t kind, const Truth& truth, const FeatureRec& found) {
  return kind == kCone ? std::fabs(found.scn[2] - 2 * truth.half_angle) * truth.radius
                       : std::fabs(found.scn[1] - 2 * truth.radius);
}

Count trial(HandTouched how) {
  Random random(static_cast<uint64_t>(how.hits * 100 + how.kind));
  Count count;
  for (int i = 0; i < kSets; ++i) {
    how.stand = static_cast<Stand>(i % 4);
    Truth truth = reference::touch_by_hand(how, random);
    FeatureRec seed, found;
    const auto start = std::chrono::steady_clock::now();
    const int result = how.kind == kCone ? cone_meas(false, seed, truth.hits, found)
                                         : cylinder_meas(seed, truth.hits, found);
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    count.seconds += taken.count();
    const double off = result == 0 ? size_error(how.kind, truth, found) : 0;
    count.refused += result != 0;
    count.wrong += off > kRightSize;
    count.furthest_off = std::max(count.furthest_off, off);
  }
  return count;
}

const char* name_of(int32_t kind) { return kind == kCone ? "Cone" : "Cylinder"; }

void print_row(const std::string& name, HandTouched how) {
  std::string wrong, refused;
  double furthest_off = 0, seconds = 0;
  for (const Push push :
       {Push::kAlongMachineAxes, Push::kBetween, Push::kAlongNormals, Push::kFromAbove}) {
    how.push = push;
    const Count count = trial(how);
    const char* separator = wrong.empty() ? "" : " / ";
    wrong += separator + std::to_string(count.wrong);
    refused += separator + std::to_string(count.refused);
    furthest_off = std::max(furthest_off, count.furthest_off);
    seconds += count.seconds;
  }
  std::printf("| %s | %d | %s | %.3f mm | %s |\n", name.c_str(), how.hits, wrong.c_str(),
              furthest_off, refused.c_str());
  std::fprintf(stderr, "%s of %d hits: %.2f ms a fit\n", name.c_str(), how.hits,
               seconds * 1000 / (4 * kSets));
}

}  // namespace

int main() {
  cv()->tip = {};
  cv()->tip.data.prbdia = 4;
  cv()->tip.data.shaftdiam = 7;  // stands for the second tip's ball
  cv()->tip.data.rbyteoffset = 1;
  std::printf(
      "\n## A few hits by hand\n\n"
      "Several cylinders go through the same five hits, and several cones through the same six. "
      "Up\n"
      "to twelve hits, the fit takes the surface that faces the pushes and was touched on levels,\n"
      "and refuses where the hits don't tell. `bench_few_hits` touches %d random bores, shafts "
      "and\n"
      "tapers for each figure, as people do: upright, lying, leaning and turned ones of 8 to 96 "
      "mm,\n"
      "roughly on levels, in any order, with a form error of 0.5 to 3 um.\n\n"
      "Wrong means that the diameter (of a cone the angle times the mean radius) is more than\n"
      "%.2f mm off. The four figures stand for pushes along the machine's axes, between them and "
      "the\n"
      "surface's normals, along the normals, and all from above on a lying part. Two tips have "
      "balls\n"
      "of 4 and 7 mm. Uneven hits miss their level by up to 30 %% of the radius; two deep means "
      "that\n"
      "all others are on the rim. There some sets with as many hits as unknowns still pass with a\n"
      "wrong size and no form error: take one hit more.\n\n"
      "| Feature | Hits | Wrong | Furthest off | Refused |\n"
      "|---|---|---|---|---|\n",
      kSets, kRightSize);
  for (const double other_ball_radius : {0.0, 3.5})
    for (const int32_t kind : {kCylinder, kCone})
      for (int hits = kind == kCone ? 6 : 5; hits <= 8; ++hits)
        print_row(std::string(name_of(kind)) + (other_ball_radius > 0 ? ", two tips" : ""),
                  {.kind = kind, .hits = hits, .other_ball_radius = other_ball_radius});
  for (const HandTouched& how : {HandTouched{.kind = kCylinder, .hits = 5, .unsteady = kUneven},
                                 {.kind = kCylinder, .hits = 6, .unsteady = kUneven},
                                 {.kind = kCone, .hits = 6, .unsteady = kUneven},
                                 {.kind = kCone, .hits = 7, .unsteady = kUneven},
                                 {.kind = kCylinder, .hits = 6, .two_deep = true},
                                 {.kind = kCone, .hits = 6, .two_deep = true},
                                 {.kind = kCone, .hits = 7, .two_deep = true}})
    print_row(std::string(name_of(how.kind)) + (how.two_deep ? ", two deep" : ", uneven"), how);
}
