// Records in the log are what somebody looks at when a program did the wrong thing.
#include "qt7/store/record_dumps.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qt7/foundation/log.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

TEST(RecordDumps, ShowWhatTheRecordHolds) {
  const test::PrivateTree tree;
  debug_fin();
  register_record_dumps();
  FeatureRec feature;
  feature.name = "BORE";
  feature.id = kCircle;
  feature.xyz[1] = 2.5;
  dbgprintf(0, kDumpFeature, "made", &feature);
  feature.id = kTextVariable;
  std::memcpy(feature.xyz, "a text", 7);
  dbgprintf(0, kDumpFeature, "set", &feature);
  AxisTable results = {};
  results.values[2][11] = -0.01;
  results.bonus = 0.5;
  dbgprintf(0, kDumpToleranceResults, "bore", &results);
  Co co;
  co.Command = "LOOP";
  co.Option = "START";
  co.num_args_req = 2;
  co.ar[1].ArgError = -47;
  const CommandReference reference = {&co, 12, 920};
  dbgprintf(0, kDumpCommandReference, "at", &reference);
  dbgprintf(0, kDumpCheckedCommand, "check", &co, -154);
  dbgprintf(trace::kMath, kDumpFeature, "off", &feature);
  debug_fin();

  const std::string log = tree.read("/u/qt7/xeq/XX");
  for (const char* text :
       {"\nmade : CTELEMENT - Feature Name: BORE\n  ID: 13\n  xyz = 0.000000 2.500000 0.000000\n",
        "\nset : CTELEMENT - Feature Name: BORE\n  ID: 65536\n  str = a text\n  FeatOffset = 0",
        "\nbore : TOLRESULTS - bonus =      0.50000\n X:      0.00000",
        " R:      0.00000      0.00000     -0.01000\n",
        "\nat : Command - Lineno = 12; ByteOffset = 920\n   LOOP START\n",
        "\ncheck : (LOOP START) act = 0 req = 2 RetVal = -154\n   1)  "})
    EXPECT_THAT(log, testing::HasSubstr(text));
  EXPECT_THAT(log, testing::Not(testing::HasSubstr("off")));
}

}  // namespace
}  // namespace qt7
