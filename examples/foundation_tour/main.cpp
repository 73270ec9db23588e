// Shows what the foundation does so far, in the tree that QT7_ROOT names: files that are replaced
// safely, a text split into words, and the log with its categories.
#include <cstdio>
#include <string>

#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/words.h"

namespace {

using namespace qt7;

constexpr char kProgram[] = "/u/tmp/tour.txt";
constexpr char kText[] =
    "CIRC1 = CIRCLE/INNER 4, 25.0 ! the bore\n"
    "DISPLAY/TEXT \"Turn the part over\"\n";

int show_words() {
  if (const int result = replace_file(kProgram, kText)) return result;
  std::string text;
  if (const int result = read_file(kProgram, text)) return result;
  std::printf("\nThe words of %s\n", real_path(kProgram).c_str());
  for (std::size_t start = 0; start < text.size(); start = text.find('\n', start) + 1) {
    const std::string line = text.substr(start, text.find('\n', start) - start);
    for (const std::string& word : get_n_words(line, 20, " \t=/,", '!'))
      std::printf("  [%s]", word.c_str());
    std::puts("");
  }
  return 0;
}

int show_log() {
  debug_set("FILES TIP");
  lprintf(trace::kFiles, "written: category FILES is on\n");
  lprintf(trace::kMath, "not written: category MATH is off\n");
  debug_fin();
  std::string log;
  if (const int result = read_file("/u/qt7/xeq/XX", log)) return result;
  std::printf("\nThe log %s\n%s", real_path("/u/qt7/xeq/XX").c_str(), log.c_str());
  return 0;
}

}  // namespace

int main() {
  std::puts(
      "CMM workstation. What works already: the foundation that all programs stand on.\n"
      "There is no measuring yet.");
  for (const auto step : {show_words, show_log}) {
    if (const int result = step()) {
      std::printf("Failed with code %d\n", result);
      return 1;
    }
  }
  return 0;
}
