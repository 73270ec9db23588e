// Reports of features into a file: the system's layouts, and a template of the operator's.
#include "bench/timed.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/plot/report/report.h"
#include "tests/support/vocabulary.h"

int main() {
  using namespace qt7;
  constexpr int kTimes = 10'000;
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  std::filesystem::create_directories(tree("/u/qt7/part/P/info"));
  f_MakeDefPart("P");
  if (InitConfigure() || OpenDb()) return 1;
  InitExtensionsNumeric();
  register_read_write_handlers();
  InitFileTable();
  if (OpenPrinter("LIST", "LIST", "w+")) return 1;
  Device& device = files().FD[files().FD[kPrinter].spool];
  const ReportTarget target{files().FD[kPrinter].spool, nullptr, {}, false};

  FeatureRec hole;
  hole.name = "HOLE";
  hole.id = kCircle;
  hole.scn[1] = 12;
  device.PrtAxes = "XYZD";
  int errors = 0;
  const auto run = [&](const char* what, int layout, int format) {
    device.TolMode = layout;
    device.TolFormat = format;
    bench::timed(what, 2, [&] {
      for (int i = 0; i < kTimes; ++i)
        errors += report(hole, device, Tolerance, target, TolResults, UserTolResults) != 0;
    });
  };
  run("10,000 reports by axis", kByAxis, kFullReport);
  run("10,000 reports of true position", kTruePosition, kFullReport);
  device.UserFmt = "ONE_LINE";
  run("10,000 reports by a template", kByAxis, kByUserFormat);
  CloseFileTable();
  CloseDb();
  return errors != 0;
}
