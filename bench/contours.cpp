// Processor time of the conversions and of the contour editor's work, for 100,000 points.
#include <sys/resource.h>

#include <cmath>
#include <cstdio>

#include "cedit/source/picture.h"
#include "qt7/foundation/text/format_text.h"
#include "tests/support/vocabulary.h"
#include "xeq/tool_driver.h"

namespace {

using namespace qt7;

constexpr int kPoints = 100'000;
const std::string kFolder = "/u/qt7/part/P/contour/";

double seconds_used() {
  double sum = 0;
  for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
    rusage usage;
    getrusage(who, &usage);
    for (const timeval& time : {usage.ru_utime, usage.ru_stime})
      sum += time.tv_sec + time.tv_usec / 1e6;
  }
  return sum;
}

template <typename Work>
void measure(const std::string& what, Work work) {
  const double start = seconds_used();
  const bool done = work();
  std::printf("%-32s %7.3f s%s\n", what.c_str(), seconds_used() - start, done ? "" : "  FAILED");
}

}  // namespace

int main() {
  test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  std::string records = "u mm\nt profile\no open\nr PL1 0 0 0 0 0 1\n", list;
  for (int i = 0; i < kPoints; ++i) {
    const double angle = i / 1000.0, radius = 10 + angle;
    const std::string point =
        format_text("%f %f 0 %f %f 0", radius * std::cos(angle), radius * std::sin(angle),
                    std::cos(angle), std::sin(angle));
    records += "c " + point + " 1\n";
    list += point + "\n";
  }
  tree.write(kFolder + "in", records);
  tree.write("/u/qt7/part/P/info/LIST", list);
  std::filesystem::create_symlink(test::built_program("contourconv"),
                                  tree("/u/qt7/xeq/contourconv"));
  unsetenv("DISPLAY");

  const auto run = [](const std::string& program, const std::string& arguments) {
    return std::system((test::built_program(program) + " " + arguments + " >/dev/null").c_str()) ==
           0;
  };
  for (const char* job :
       {"-vq P in scan", "-qv P scan out", "-qd P scan out", "-xyzijk P scan out"})
    measure(job, [&] { return run("contourconv", job); });
  for (const std::string line :
       {"CONTOUR/ASCIITO; LIST, S, , , 1, XYZ_IJK, PROFILE, XY_PLANE, OPEN",
        "CONTOUR/TOASCII; S, OUT, , , NO, , NO, , XYZIJK, \"%f %f %f %f %f %f\""}) {
    tree.write("/P.txt", line + "\nENDOF/PROGRAM;\n");
    measure(line.substr(0, line.find(';')), [&] { return run("run_program", tree("/P.txt")); });
  }

  if (InitToolGen("BENCH")) return 1;
  cedit::Contour contour;
  measure("editor: open", [&] { return !contour.BuildFile(kFolder + "scan"); });
  for (const int first : {0, kPoints - 10})
    measure(format_text("editor: strokes from %d", first), [&] {
      const cedit::Picture picture(contour, {.width = 1400, .height = 800});
      return !picture.strokes({first, 10})[cedit::kRowsInk].empty();
    });
  CloseToolGen();
}
