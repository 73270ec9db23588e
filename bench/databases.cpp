// Loading the language's databases, looking commands up, and writing named records.
#include <string>
#include <vector>

#include "bench/timed.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "tests/support/vocabulary.h"

namespace {

struct Tip {
  qt7::NamedRecord start;
  char rest[584 - sizeof(qt7::NamedRecord)];
};

}  // namespace

int main() {
  using namespace qt7;
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  if (InitConfigure() != 0) return 1;
  bench::timed("all databases loaded", 0.05, [] {
    if (OpenDb() != 0) std::puts("not loaded!");
  });
  bench::timed("1 million commands found by code", 0.1, [] {
    int found = 0;
    for (int i = 0; i < 1'000'000; ++i)
      found += GetOptId(option_at(i % option_count())->code) != nullptr;
    if (found != 1'000'000) std::puts("not found!");
  });
  FileHead head;
  f_SetFileHead(kTipFile, head);
  std::vector<Tip> tips(10'000);
  for (int i = 0; i < 10'000; ++i) {
    tips[i].start.name = "TIP" + std::to_string(i);
    tips[i].start.offset = 12 + i * static_cast<int>(sizeof(Tip));
  }
  bench::timed("10,000 named records written in one go", 0.1, [&] {
    std::string path;
    int result = f_WriteOpen("tips", kTipFile, head, path);
    for (const Tip& tip : tips)
      if (result == 0) result = f_WriteNext(&tip);
    if (f_WriteClose() != 0 || result != 0) std::puts("not written!");
  });
  bench::timed("10,000 named records written, each by itself", 0.1, [&] {
    for (const Tip& tip : tips)
      if (f_WriteRec("tips", kTipFile, head, &tip) != 0) std::puts("not written!");
  });
}
