// Log calls of categories that are off, and a text file split into words.
#include "bench/timed.h"
#include "qt7/foundation/files/record_store.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/words.h"
#include "tests/support/private_tree.h"

int main() {
  using namespace qt7;
  const test::PrivateTree tree;
  bench::timed("10 million log calls whose category is off", 0.1, [] {
    for (int i = 0; i < 10'000'000; ++i) lprintf(trace::kFiles, "call %d\n", i);
  });

  std::string text;
  for (int i = 0; i < 100'000; ++i)
    text += "P" + std::to_string(i) + " = CIRCLE/INNER 4, 25.0, \"bore\" ! comment\n";
  if (replace_file("/u/tmp/program", text) != 0) return 1;
  bench::timed("100,000 lines of a file split into words", 0.2, [] {
    std::string read;
    if (read_file("/u/tmp/program", read) != 0) std::puts("not read!");
    std::size_t words = 0;
    for (std::size_t start = 0; start < read.size();) {
      const std::size_t end = read.find('\n', start);
      words += get_n_words({&read[start], end - start}, 20, " \t=/,!", '!').size();
      start = end + 1;
    }
    if (words != 600'000) std::printf("%zu words!\n", words);
  });

  std::shared_ptr<frec> records;
  if (frec_new("bench", {}, records) != 0) return 1;
  bench::timed("10,000 records appended to a record file", 0.1, [&] {
    struct {
      int16_t size = 696;
      char bytes[694] = {};
    } record;
    for (int i = 0; i < 10'000; ++i)
      if (frec_put(*records, record) < 0) std::puts("not written!");
  });
}
