// IGES files: a real one is read and copied, and 100,000 points go into a scan and out again.
// The independent reader tells its own time: independent_iges_reader FILE time.
#include <sys/resource.h>

#include <random>

#include "bench/timed.h"
#include "iges/conversions.h"
#include "iges/library/writer.h"
#include "tests/iges/sample_files.h"
#include "tests/support/vocabulary.h"
#include "xeq/tool_driver.h"
#include "xeq/translate/program_reader.h"

namespace {

using namespace qt7;
using namespace qt7::iges;
using bench::timed;

void check(bool good) {
  if (!good) std::abort();
}

void real_file() {
  IgesReader file;
  timed("read every entity of bearing.iges", 0.0225, [&] {
    check(file.openiges(test::kBearing) > 0);
    IgesEntity entity;
    for (int de = 1; de <= file.last_de(); de += 2) check(file.getent(de, entity) == 0);
  });
  timed("copy it", 0.06, [&] {
    check(file.openiges(test::kBearing) > 0);
    IgesWriter copy(file.global());
    for (int de = 1; de <= file.last_de(); de += 2) check(copy.addent(file, de) > 0);
    check(copy.outfclose("/u/tmp/copy") == 0);
  });
}

void many_points(const test::PrivateTree& tree) {
  constexpr int kPoints = 100'000;
  constexpr char kScan[] = "/u/qt7/part/PART/contour/SCAN", kFile[] = "/u/qt7/part/PART/cad/POINTS";
  Options options;
  options.part = "PART";
  options.program = "SCAN";
  options.iges_name = "POINTS";
  options.scan.RefFeat = "PLANE1";
  tree.write(kScan, "");
  {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, 1000);
    std::vector<test::Sample> points;
    for (int i = 0; i < kPoints; ++i)
      points.push_back({format_text("116,%f,%f,%f;", place(random), place(random), place(random))});
    tree.write(kFile, test::iges_file(points));
  }

  options.conversion = Conversion::POINTSTOSCAN;
  timed("100,000 points become a scan", 1, [&] { check(iges_to_scan(options) == kPoints); });

  check(InitToolGen("BENCH") == 0 && ResetLibGT() == 0);
  const auto start = std::chrono::steady_clock::now();
  check(read_scan(kScan, [](const Statement&) { return 0; }) == 0);
  const std::chrono::duration<double> compiling = std::chrono::steady_clock::now() - start;
  options.conversion = Conversion::SCANTOPOINT;
  timed("the scan is compiled and written as IGES", compiling.count() + 0.3,
        [&] { check(LLFToIGES(options) > 0); });
  CloseToolGen();

  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  std::printf("%-48s %8ld MB (allowed %ju MB)\n", "most memory, the making of the file included",
              usage.ru_maxrss / 1024, 5 * (std::filesystem::file_size(tree(kFile)) >> 20) + 20);
}

}  // namespace

int main() {
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  real_file();
  many_points(tree);
}
