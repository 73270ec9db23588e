// Program text into the stored program and back, jumps in it, and libraries of subroutines.
#include <sys/resource.h>

#include <string>

#include "bench/timed.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_set.h"
#include "tests/support/vocabulary.h"
#include "xeq/library_builder.h"

namespace {

using namespace qt7;

constexpr int32_t kPartType = 0x10100;

void must(int result) {
  if (result != 0) std::printf("failed with %d!\n", result);
}

void open(const char* mode) {
  LookUp entry;
  must(MakeStdAloneRTL(0, kPartType, "/u/tmp/", "PROG", "PROG", mode, entry));
}

std::string lines(int count) {
  std::string text;
  for (int i = 0; i < count; i += 4) {
    text += "P" + std::to_string(i % 4000) + " = MEASURE/; 12.5, X+1, 3, 0, 0, 1\n";
    text += "             LOOP/START; 5\nA = A + 1\n! a comment line\n";
  }
  return text;
}

void compile_and_write(const test::PrivateTree& tree) {
  tree.write("/u/tmp/TEXT", lines(100'000));
  bench::timed("100,000 program lines compiled", 2, [] {
    open("w+");
    must(BuildRand("PROG", "/u/tmp/TEXT", kPartType, false));
  });
  open("r+");
  bench::timed("100,000 program lines written back", 2, [] { must(BuildAscii("/u/tmp/BACK")); });
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  std::printf("%-48s %8.1f MB\n", "largest memory until then", usage.ru_maxrss / 1024.0);
  bench::timed("100,000 jumps among 1000 labels", 1, [] {
    for (int i = 0; i < 100'000; ++i) must(BranchRTL("P" + std::to_string(i * 7 % 1000 * 4)));
  });
  must(CloseAllRTL(kKeepFiles));
}

void build_library(const test::PrivateTree& tree) {
  std::string script = ".I PATH /u/tmp\n.O PATH /u/tmp\n";
  for (int i = 0; i < 200; ++i) {
    const std::string name = "SUB" + std::to_string(i);
    tree.write("/u/tmp/" + name,
               name + " = SUBROUTINE/START;\n" + lines(500) + "SUBROUTINE/END;\n");
    script += ".P " + name + "\n";
  }
  tree.write("/u/tmp/SCRIPT", script + ".L SUBS\n");
  std::string tool = "sublibmake", path = "/u/tmp/SCRIPT";
  char* arguments[] = {tool.data(), path.data()};
  bench::timed("library of 200 subroutines of 500 lines", 5,
               [&] { must(run_tool(library_builder, 2, arguments)); });
}

}  // namespace

int main() {
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  must(InitConfigure());
  must(OpenDb());
  InitRTL();
  InitPass1();
  compile_and_write(tree);
  build_library(tree);
}
