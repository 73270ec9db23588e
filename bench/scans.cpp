// Long scans at a desk, and what a scan's point costs on the simulated machine beside a MEASURE/.
// Also a 3-2-1 alignment with as many features as it can have.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <string>

#include "bench/timed.h"
#include "qt7/foundation/text/format_text.h"
#include "sim/runners/program_runner.h"
#include "tests/support/key_files.h"
#include "tests/support/vocabulary.h"

namespace {

using namespace qt7;

// A program that scans a flat top, with so many points 0.01 mm apart.
void write_program(const test::PrivateTree& tree, int points, bool stored) {
  std::string scan =
      "S.NOM = SCAN/START;\nMOVE/PROBE; 0, 0, 10\nL = SCAN/LINE; 0.01, 0, 0, A, B, B, ";
  scan += stored ? "NO\n" : "YES\n";
  for (int i = 0; stored && i < points; ++i)
    scan += "MEAS/; " + std::to_string(i / 100.0) + ", 0, 2, 0, 0, -1\n";
  tree.write("/u/tmp/p.files/contour/S.NOM", scan + "DONE/;\nSCAN/END;\n");
  tree.write("/u/tmp/p.part", "plane 0 0 0  0 0 1\n");
  tree.write("/u/tmp/p.txt",
             "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; TIP1, 4\n"
             "SETUP/MEASUREMENT; DCC, AUTO_ON\nA = DEFINE/POINT; 0, 0, 0\nB = DEFINE/POINT; " +
                 std::to_string((points - 1) / 100.0) + ", 0, 0\nSCAN/PROFILE; S, ZX_PLANE\n");
}

struct Tree : test::PrivateTree {
  Tree() { test::copy_vocabulary(*this), test::copy_settings(*this); }
};

std::string title(int points, bool stored, const char* where) {
  return std::to_string(points) + (stored ? " MEASURE/ lines " : " points of a line ") + where;
}

bool at_desk(int points, bool stored) {
  const Tree tree;
  write_program(tree, points, stored);
  ProgramError error;
  bench::timed(title(points, stored, "at a desk").c_str(), points / 5000.0,
               [&] { error = run_program(tree("/u/tmp/p.txt"), {}); });
  rusage use;
  getrusage(RUSAGE_SELF, &use);
  std::printf("  most memory so far: %ld kB %s\n", use.ru_maxrss, error.message.c_str());
  return error.code == 0;
}

bool at_machine(int points, bool stored, const std::string& controller) {
  const Tree tree;
  const test::KeyFiles keys(tree);
  for (const std::string name : {"vrxportpump", "vrxctllink", "portpump", "ctllink"})
    std::filesystem::create_symlink(test::built_program(name), tree("/u/qt7/xeq/" + name + ".exe"));
  std::filesystem::create_directories(tree("/dev"));
  write_program(tree, points, stored);
  const std::string command = test::source_path("sim/runners/at_machine.sh") + " " +
                              test::built_program("") + " " + controller + " " +
                              tree("/u/tmp/p.txt").string() + " < /dev/null > /dev/null";
  int status = 0;
  bench::timed((title(points, stored, "at the machine ") + controller).c_str(), 60,
               [&] { status = std::system(command.c_str()); });
  return status == 0;
}

// The time includes that for the features themselves.
bool largest_alignment() {
  const Tree tree;
  std::string nominals = "1\nMETRIC\n0.001\n5\n+Z\n+Y\n+X\n", features;
  for (int i = 0; i < 721; ++i) {
    const char group = "LAO"[i / 360];
    const int x = i % 360, y = i * 7 % 50, z = i % 11;
    nominals += format_text("%c F%d %d %d %d ? ? ?\n", group, i, x, y, z);
    features += format_text("F%d = DEFINE/POINT; %d, %d, %d\n", i, x + 100, y + 50, z + 20);
  }
  tree.write("/u/tmp/p.files/321nom/N", nominals);
  tree.write("/u/tmp/p.files/321sub/A",
             "A = A321/START; DCC, ITERATE, N, PASSES, NEVER\n"
             "A321CLRPT = DEFINE/POINT; 0, 0, 500\nA321/ALIGN;\nA321/END;\n");
  for (int i = 0; i < 20; ++i) features += "A321/EXECUTE; A\n";
  tree.write("/u/tmp/p.txt", features);
  ProgramError error;
  bench::timed("20 alignments by 721 features", 1, [&] {
    testing::internal::CaptureStdout();  // the status of each
    error = run_program(tree("/u/tmp/p.txt"), {});
    testing::internal::GetCapturedStdout();
  });
  std::fputs(error.message.c_str(), stdout);
  return error.code == 0;
}

}  // namespace

int main() {
  bool good = largest_alignment();
  for (const bool stored : {false, true})
    for (const int points : {1000, 10000, 50000}) good &= at_desk(points, stored);
  for (const char* controller : {"", "--own"})
    for (const bool stored : {true, false}) good &= at_machine(3000, stored, controller);
  return !good;
}
