// A part with an empty feature database, a few words of the language, and plain numbers and "I+1"
// as expressions.
#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/variables/reserved_vars.h"
#include "tests/support/fakes.h"
#include "tests/support/private_tree.h"
#include "tests/support/small_vocabulary.h"

namespace qt7::test {

class StoreTest : public testing::Test {
 protected:
  static constexpr const char* kFeatures = "/u/qt7/part/P1/feature/";
  static constexpr const char* kBuffers = "/u/qt7/part/P1/buffer/";

  StoreTest() {
    for (const char* folder : {"feature", "buffer", "info"})
      std::filesystem::create_directories(tree("/u/qt7/part/P1/" + std::string(folder)));
    tree.write("/u/qt7/database/ersv.data", reserved_names());
    words.switches[187] = "XYPLANE";
    words.switches[183] = "XAXIS";
    words.switches[229] = "LASTPLANE";
    words.texts20[63] = "XYPLANE";
  }
  void SetUp() override {
    fakes() = {};
    fakes().expr = [](std::string_view text, double& value) {
      const auto number = parse_number(text == "I+1" ? "3" : text);
      if (number) value = *number;
      return number ? 0 : -74;
    };
    words.write(tree);
    ASSERT_EQ(OpenDb(), 0);
    load_standard_names();
    use_status_segment(nullptr);
    use_point_buffer(nullptr);
    InitRTL();
    f_MakeDefPart("P1");
    UpdateRsvData();
    reset_set_points();
    Misc = {};
    ASSERT_EQ(open_working_features(), 0);
  }
  void TearDown() override {
    close_working_features();
    CloseDb();
    fakes() = {};
  }

  static int store(const char* name, int32_t id, double value = 0) {
    FeatureRec feature;
    BuildFeature(name, feature);
    feature.id = id;
    feature.scn[0] = value;
    return UpdateFeatureFile(feature);
  }
  static FeatureRec find(const char* name, int expected = 0) {
    FeatureRec feature;
    EXPECT_EQ(FindFeature(name, feature), expected) << name;
    return feature;
  }

  PrivateTree tree;
  SmallVocabulary words;

 private:
  // Groups "G00" to "G19" in reverse order, extensions "E000" to "E133"; the first position and the
  // loop counter have names that programs use.
  static std::string reserved_names() {
    std::string bytes;
    const auto field = [&](std::string name, std::size_t size) {
      name.resize(size);
      bytes += name;
    };
    for (int i = 0; i < kReservedGroups; ++i) field(format_text("G%02d", 19 - i), 25);
    for (int i = 0; i < kReservedExtensions; ++i)
      field(i == 0 || i == 3 ? "X" : format_text("E%03d", i), 10);
    return bytes;
  }
};

}  // namespace qt7::test
