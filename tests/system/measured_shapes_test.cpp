// Features under computer control on a simulated machine with a real part: every pattern finds its
// way around the surfaces, and the fits find the part's true sizes.
#include <functional>

#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/link/controller.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/measuring_context.h"
#include "tests/support/fakes.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

class MeasuredShapes : public RunningMachine {
 protected:
  MeasuredShapes() {
    reset_controller_link();
    Misc = {};
    Misc.refpl.ijk[2] = 1;
  }
  ~MeasuredShapes() override { fakes() = {}; }

  void begin(const std::string& part) {
    start_machine(part);
    open_instance();
    ASSERT_EQ(fpxvaltalk(CCINIT), 0) << tree.read("/traffic");
    vtalk.probetype = 1;
    ASSERT_EQ(fpxvaltalk(CCCHANGEPROBE), 0);
    cv()->tip.data.prbdia = 4;
    cv()->tip.data.rbyteoffset = kNotFromFile;
    ASSERT_EQ(fpxvaltalk(CCUPDATEPROBE), 0);
  }
  // Straight up first, out of what has just been measured.
  void start_above(double x, double y) {
    ASSERT_EQ(fpxvaltalk(CCVALMANUAL), 0);
    ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
    vtalk.xyz[2] = 80;
    ASSERT_EQ(fpxvaltalk(CCMACHMOVE), 0);
    vtalk.xyz[0] = x;
    vtalk.xyz[1] = y;
    ASSERT_EQ(fpxvaltalk(CCMACHMOVE), 0);
    ASSERT_EQ(fpxvaltalk(CCVALWAIT), 0);
  }
};

TEST_F(MeasuredShapes, HaveThePartsTrueSizes) {
  // The sizes differ a little from the nominal ones.
  begin(
      "plane 0 0 0 0 0 1\n"
      "bore 30 25 0 0 0 -1 15.02\n"
      "bore 70 25 0 0 0 -1 2.51\n"
      "sphere 120 25 40 12.03\n");
  const double bore[] = {30, 25, -5}, bottom[] = {30, 25, -25}, small[] = {70, 25, -5},
               ball[] = {120, 25, 40}, up[] = {0, 0, 1}, down[] = {0, 0, -1}, from[] = {10, 60, 0},
               to[] = {50, 60, 0};
  const ArcAngles around = {0, D_2PI * 7 / 8};
  FeatureRec out;
  const auto circle = [&](FeatureHits& hits) {
    return circle_meas(false, Misc.refpl, false, Misc.seed, hits, out);
  };
  const auto sphere = [&](FeatureHits& hits) { return sphere_meas(true, Misc.seed, hits, out); };
  // The last one leaves the probe below the ball.
  const struct {
    const char* name;
    int count;  // for patterns that are told
    std::function<int()> pattern;
    std::function<int(FeatureHits&)> fit;
    const double* above;
    double size;
  } cases[] = {
      {"bore on arcs", 8, [&] { return auto_circ(bore, kInnerOnArcs, 30, around); }, circle, bore,
       30.04},
      {"narrow bore", 4,
       [&] {
         return auto_circ(small, kInner, 5, {0, D_PI * 1.5});
       },
       circle, small, 5.02},
      {"cylinder", 8,
       [&] {
         return auto_cyl(bore, bottom, kInner, 30, {0, D_PI * 1.5});
       },
       [&](FeatureHits& hits) { return cylinder_meas(Misc.seed, hits, out); }, bore, 30.04},
      {"ball from above", 0,
       [&] {
         return auto_sph(false, ball, up, 2, 4, kOuter, 24, {0, D_PI2});
       },
       sphere, ball, 24.06},
      {"line", 0, [&] { return auto_line(10, from, down, to, true, up); },
       [&](FeatureHits& hits) {
         const int result = line3d_meas(1, hits, out);
         out.scn[1] = out.xyz[2];
         return result;
       },
       from, 0},
      {"ball to its lower pole", 0,
       [&] {
         return auto_sph(false, ball, up, 2, 4, kOuter, 24, {D_PI4, D_PI});
       },
       sphere, ball, 24.06},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    start_above(c.above[0], c.above[1]);
    ResetPB();
    Misc.seed = {};
    out = {};
    PointsRequested = c.count;
    ASSERT_EQ(c.pattern(), 0) << tree.read("/traffic");
    ASSERT_EQ(CheckPoints(PointsRequested, 0), 0) << tree.read("/traffic");
    FeatureHits hits;
    ASSERT_EQ(take_hits(hits), 0);
    ASSERT_EQ(c.fit(hits), 0);
    EXPECT_NEAR(out.scn[1], c.size, 2e-3);
  }
}

}  // namespace
}  // namespace qt7::test
