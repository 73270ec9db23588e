// Expressions of part programs, next to a well-known library, which usually reads a text once; and
// lines written to a file through a part program's device.
#include <muParser.h>

#include <string>

#include "bench/timed.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/store/features/feature_db.h"
#include "tests/support/vocabulary.h"

int main() {
  using namespace qt7;
  constexpr int kTimes = 1'000'000;
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  std::filesystem::create_directories(tree("/u/qt7/part/P/feature"));
  f_MakeDefPart("P");
  if (InitConfigure() || OpenDb() || open_working_features()) return 1;
  FeatureRec variable;
  BuildFeature("A", variable);
  variable.id = kNumericVariable;
  variable.scn[0] = 7.25;
  if (UpdateFeatureFile(variable)) return 1;

  double sum = 0, value = 0;
  bench::timed("1 million expressions of numbers", 2, [&] {
    for (int i = 0; i < kTimes; ++i) sum += expr("2*(3.5+4)/1.5", value) + value;
  });
  bench::timed("1 million expressions with a variable", 2, [&] {
    for (int i = 0; i < kTimes; ++i) sum += expr("2*(A+4)/1.5", value) + value;
  });
  bench::timed("the same with muParser, text read each time", 10, [&] {
    double a = 7.25;
    mu::Parser parser;
    parser.DefineVar("A", &a);
    for (int i = 0; i < kTimes; ++i) {
      parser.SetExpr("2*(A+4)/1.5");
      sum += parser.Eval();
    }
  });
  bench::timed("the same with muParser, text read once", 10, [&] {
    double a = 7.25;
    mu::Parser parser;
    parser.DefineVar("A", &a);
    parser.SetExpr("2*(A+4)/1.5");
    for (int i = 0; i < kTimes; ++i) sum += parser.Eval();
  });

  InitFileTable();
  FileInit(kFirstDeviceFile, "/u/tmp/LINES", "LINES", kCreatedDevice);
  files().FD[kFirstDeviceFile].fd = std::fopen(tree("/u/tmp/LINES").c_str(), "w");
  files().FD[kFirstDeviceFile].PageLength = 60;
  bench::timed("100,000 lines written with pages", 5, [&] {
    for (int i = 0; i < 100'000; ++i)
      if (CheckFormFeed(kFirstDeviceFile, kFeedOnly, "X = 123.456\\tY = 654.321\\n"))
        std::puts("not written!");
  });
  CloseFileTable();
  return sum > 0 ? 0 : 1;
}
