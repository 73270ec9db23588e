// A tree with all the files that the editors read.
#pragma once
#include <gmock/gmock.h>

#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/settings/config.h"
#include "tests/support/build_tree.h"
#include "tests/support/private_tree.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {

class Installed : public testing::Test {
 protected:
  Installed() {
    copy_settings(tree);
    copy_vocabulary(tree);
    std::filesystem::copy(build_path("station/u"), tree("/u"),
                          std::filesystem::copy_options::recursive);
    std::filesystem::create_directories(tree(kNominals));
    EXPECT_EQ(InitConfigure(), 0);
    EXPECT_EQ(OpenDb(), 0);
  }
  ~Installed() override { CloseDb(); }

  int32_t word_at(const std::string& file, std::size_t offset) const {
    return value_at<int32_t>(tree.read(kFiles + file).substr(offset, 4).append(4, '\0').data());
  }

  const std::string kFiles = "/u/qt7/sys_data/files/", kNominals = "/u/qt7/usr_data/321nom/";
  const std::string kSevenPoints =
      "1\nMETRIC\n0.01\n5\n+Z\n+Y\n+X\nL L1 10 10 0 0 0 1\nL L2 90 10 0 ? ? ?\nL L3 50 60 10 ? ? "
      "?\n"
      "L L4 5 5 0 ? ? ?\nA A1 10 0 -5 ? ? ?\nA A2 80 5 -5 ? ? ?\nO O1 0 30 -5 ? ? ?\n";
  PrivateTree tree;
};

}  // namespace qt7::test
