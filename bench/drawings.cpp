// The translators of DXF and VDA-FS files, run as programs on 100,000 entities or points.
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <functional>
#include <random>

#include "qt7/foundation/text/format_text.h"
#include "tests/support/build_tree.h"
#include "tests/support/vocabulary.h"

namespace {

using namespace qt7;

constexpr int kCount = 100'000;
const std::string kPart = "/u/qt7/part/P/";

// Prints the processor time and the memory of a program, and answers the time.
double measure(const char* what, double allowed_s, const char* tool, const std::string& input,
               const test::PrivateTree& tree) {
  tree.write("/u/tmp/input", input);
  std::string command = "exec " + test::built_program(tool) + " /u/tmp/input > /dev/null";
  char shell[] = "/bin/sh", flag[] = "-c";
  char* words[] = {shell, flag, command.data(), nullptr};
  pid_t pid = 0;
  int status = 0;
  rusage used{};
  if (posix_spawn(&pid, shell, nullptr, nullptr, words, environ) != 0 ||
      wait4(pid, &status, 0, &used) != pid || status != 0)
    std::abort();
  const auto seconds = [](timeval time) { return time.tv_sec + time.tv_usec / 1e6; };
  const double taken_s = seconds(used.ru_utime) + seconds(used.ru_stime);
  std::printf("%-48s %8.1f ms (allowed %.0f ms), %ld MB\n", what, taken_s * 1000, allowed_s * 1000,
              used.ru_maxrss / 1024);
  return taken_s;
}

}  // namespace

int main() {
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  for (const char* folder : {"cad", "contour", "plot", "info"})
    std::filesystem::create_directories(tree(kPart + folder));
  std::mt19937 random(1);
  const auto any = [&] { return std::uniform_real_distribution<double>(0, 1000)(random); };

  const auto write = [&](const char* head, const std::function<std::string(int)>& item,
                         const char* end) {
    std::ofstream file(tree(kPart + "cad/A"));
    file << head;
    for (int i = 0; i < kCount; ++i) file << item(i);
    file << end;
  };
  const auto draw = [&](const std::function<std::string(int)>& entity) {
    write("0\nSECTION\n2\nENTITIES\n", entity, "0\nENDSEC\n0\nEOF\n");
  };
  const std::string usual = "\nPARTNAME P\nSCANNAME S\nREFFEAT PL1\nPLOTWH 200 100\n";
  const auto dxf = [&](const char* what, double allowed_s, const std::string& option) {
    measure(what, allowed_s, "dxfxlate", "DXFNAME A\nOPTION " + option + usual, tree);
  };
  const auto vda = [&](const char* what, double allowed_s, const std::string& option) {
    measure(what, allowed_s, "vdaxlate", "VDANAME A\nOPTION " + option + usual, tree);
  };

  draw([&](int i) {
    const std::string common =
        format_text("5\n%X\n8\nOUTLINE\n10\n%f\n20\n%f\n30\n0.0\n", i, any(), any());
    return i % 4 ? "0\nLINE\n" + common + format_text("11\n%f\n21\n%f\n31\n0.0\n", any(), any())
                 : "0\nARC\n" + common + format_text("40\n%f\n50\n10.0\n51\n200.0\n", any());
  });
  dxf("lines and arcs become a model", 0.5, "DXFTOLLF");
  dxf("and a plot", 0.5, "DXFTOPLOT");

  const auto point = [](double x, double y) {
    return format_text("0\nPOINT\n10\n%f\n20\n%f\n", x, y);
  };
  draw([&](int) { return point(any(), 0); });
  dxf("points on one line are chained", 1, "DXFPOINTSTOSCAN");
  draw([&](int i) { return point(i % 7 * 1e5 + any() / 1000, any() / 1000); });
  dxf("points in far clusters", 1, "DXFPOINTSTOSCAN");
  draw([&](int i) { return point(i % 3, 0); });
  dxf("points in three places", 1, "DXFPOINTSTOSCAN");
  draw([&](int) { return point(any(), any()); });
  dxf("points in a cloud", 1, "DXFPOINTSTOSCAN");
  draw([&](int i) {
    return i % 33 ? "" : format_text("0\nLINE\n10\n0\n20\n%d\n11\n1000\n21\n%d\n", i, i);
  });
  dxf("3,000 lines of a metre, with a million points", 4, "DXFCURVESTOSCAN\nMINDISTANCE 3");

  write(
      "S = PSET / 100000,\n",
      [&](int) { return format_text("%f, %f, %f,\n", any(), any(), any()); }, "S = END\n");
  vda("VDA-FS points become a plot", 0.5, "TOPLOT");
  vda("and a scan", 0.5, "POINTSTOSCAN");
  const double compiling_s =
      measure("which is compiled", 0, "scancompile", ".I P\n.O P\n.S S\n", tree);
  vda("compiled and written as VDA-FS", compiling_s + 0.3, "SCANTOPOINT");
  dxf("compiled and written as DXF", compiling_s + 0.3, "SCANTODXF");
}
