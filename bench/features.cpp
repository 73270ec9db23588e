// Features by name and hits in files.
#include <filesystem>
#include <string>

#include "bench/timed.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_files.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/variables/reserved_vars.h"
#include "tests/support/vocabulary.h"

int main() {
  using namespace qt7;
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  for (const char* folder : {"feature", "buffer"})
    std::filesystem::create_directories(tree("/u/qt7/part/P") / folder);
  if (InitConfigure() != 0 || OpenDb() != 0) return 1;
  InitRTL();
  UpdateRsvData();
  f_MakeDefPart("P");
  if (open_working_features() != 0) return 1;

  bench::timed("100,000 features stored with rising names", 1, [] {
    for (int i = 0; i < 100'000; ++i) {
      FeatureRec feature;
      BuildFeature(format_text("P%06d", i), feature);
      feature.id = kPoint;
      if (UpdateFeatureFile(feature) != 0) std::puts("not stored!");
    }
  });
  bench::timed("100,000 features found by name", 0.5, [] {
    FeatureRec feature;
    for (int i = 0; i < 100'000; ++i)
      if (FindFeature(format_text("P%06d", i), feature) != 0) std::puts("not found!");
  });
  bench::timed("100,000 features saved and read back", 1.5, [] {
    if (WriteFeatureData("F", false) != 0 || ReadFeatureData("F") != 0) std::puts("failed!");
  });
  bench::timed("100,000 hits streamed into a file", 0.5, [] {
    int taken = 0, result = OpenSetPoint("H", 0, kSetPointFile);
    for (int i = 0; i < 100'000 && result >= 0; ++i) {
      result = PutPoint({});
      ++PointsRequested;
      if (++taken >= 100) result = FlushNSetPoint(taken, 100);
    }
    if (result < 0 || WriteNSetPoint(0) != 0 || CloseSetPoint() != 0) std::puts("not written!");
  });
}
