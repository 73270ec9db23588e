// Commands measure features on a simulated machine: from their arguments through pattern, hits,
// compensation and fit to the stored feature.
#include "tests/measure/simulated_machine.h"

namespace qt7 {
namespace {

using test::SimulatedMachine;

TEST_F(SimulatedMachine, FeaturesComeOutAsTheirNominals) {
  const struct {
    const char* line;
    std::vector<std::pair<const char*, const char*>> values;
  } cases[] = {
      {"PL = GEOM/PLANE; 40, 20, +Z, 0,0,5, 100,0,5, 100,50,5, 0,50,5",
       {{"PL.K", "1"}, {"PL.Z", "5"}}},
      {"LI = GEOM/2D_LINE; , 10, 0,0,-2, 0,1,0, 50,0,-2", {{"LI.Y", "0"}, {"LI.I", "1"}}},
      {"CI = GEOM/CIRCLE; , INNER, 8, 10, 20, 0, 12",
       {{"CI.X", "10"}, {"CI.Y", "20"}, {"CI.D", "12"}}},
      {"BO = GEOM/CIRCLE; , OUTER, 5, 10, 20, 0, 12, 45", {{"BO.X", "10"}, {"BO.D", "12"}}},
      {"CY = GEOM/CYLINDER; INNER_ARC, 10, 10,20,0, 30, 10,20,-40",
       {{"CY.X", "10"}, {"CY.D", "30"}, {"CY.I", "0"}}},
      {"CO = GEOM/CONE; OUTER, 12, 0,0,0, 30, 0,0,20, 10", {{"CO.X", "0"}, {"CO.Z", "30"}}},
      {"SP = GEOM/SPHERE; OUTER, 3, 4, 5,6,7, 25, 0,0,1, 0, 90",
       {{"SP.X", "5"}, {"SP.Y", "6"}, {"SP.Z", "7"}, {"SP.D", "25"}}},
      {"SI = GEOM/SPHERE; INNER, 2, 4, 5,6,7, 25, 0,0,1, 90, 180", {{"SI.Z", "7"}, {"SI.D", "25"}}},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(measure(c.line), 0) << c.line;
    for (const auto& [name, value] : c.values) {
      double result = 0, expected = std::stod(value);
      ASSERT_EQ(expr(name, result), 0) << name;
      EXPECT_NEAR(result, expected, 1e-6) << name;
    }
  }
}

}  // namespace
}  // namespace qt7
