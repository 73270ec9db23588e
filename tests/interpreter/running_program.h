// A private tree with the language's vocabulary, an empty stored program and no features yet, for
// tests that run single commands as a part program would.
#pragma once
#include <gmock/gmock.h>

#include <string>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/commands/file_commands.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/variables/reserved_vars.h"
#include "tests/support/fakes.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {

class RunningProgram : public testing::Test {
 protected:
  RunningProgram() {
    copy_vocabulary(tree);
    use_status_segment(nullptr);
    cv()->LearnMode = kExecuteMode;
    cv()->decimals = 3;
    cv()->resolution[0][0] = 3;
    cv()->angle_format = 1;
    fakes() = {};
    fakes().UpdateText = [this](std::string_view text) { screen += text; };
    InitConfigure();  // without a file: the built-in settings
    EXPECT_EQ(OpenDb(), 0);
    std::filesystem::create_directories(tree("/u/qt7/part/P"));
    for (const char* folder :
         {"program", "info", "buffer", "feature", "contour", "formraw", "plot", "stat", "cad"})
      std::filesystem::create_directories(tree("/u/qt7/part/P") / folder);
    f_MakeDefPart("P");
    InitRTL();
    SubLevel = 0;
    LookUp entry;
    EXPECT_EQ(MakeStdAloneRTL(0, 0x1010e, "/u/qt7/part/P/program/", "MAIN", "MAIN", "w+", entry),
              0);
    load_standard_names();
    InitTnode();
    EXPECT_EQ(open_working_features(), 0);
    register_read_write_handlers();
    register_file_handlers();
    InitExtensionsNumeric();
    InitExtensionsString();
    UpdateRsvData();
    InitFileTable();
    reset_expressions();
  }
  ~RunningProgram() override {
    CloseFileTable();
    close_working_features();
    close_program_files();
    CloseDb();
    fakes() = {};
    use_status_segment(nullptr);
  }

  // Parses, checks and executes one line.
  int run(std::string line) {
    co = {};
    if (const int error = BuildStruct(line, co)) return error;
    return execute();
  }
  int execute() {
    if (const int error = CheckArguments(co, 0)) return error;
    const Handler handler = FindFunc(co);
    return handler ? handler(co, 0) : -46;
  }

  static void set_number(const std::string& name, double value) {
    FeatureRec feature;
    BuildFeature(name, feature);
    feature.id = kNumericVariable;
    feature.scn[0] = value;
    ASSERT_EQ(UpdateFeatureFile(feature), 0);
  }
  static void set_text(const std::string& name, const std::string& text) {
    ASSERT_EQ(AddStringFeature(name, Co(), kTextVariable, text), 0) << name;
  }
  static void set_feature(const std::string& name, int kind, double x, double y, double z,
                          double diameter = 0) {
    FeatureRec feature;
    BuildFeature(name, feature);
    feature.id = kind;
    const double position[] = {x, y, z};
    std::copy(position, position + 3, feature.xyz);
    feature.ijk[2] = 1;
    feature.scn[0] = diameter / 2;
    feature.scn[1] = diameter;
    ASSERT_EQ(UpdateFeatureFile(feature), 0);
  }
  // The value, or the error as a text.
  static std::string value_of(std::string_view expression) {
    double value = 0;
    if (const int error = expr(expression, value)) return "error " + std::to_string(error);
    char text[40];
    snprintf(text, sizeof text, "%.6g", value);
    return text;
  }
  static std::string text_of(std::string_view name) {
    const auto [element, extension] = split_name(name);
    std::string text;
    if (const int error = FindStringFeature(element, extension, text))
      return "error " + std::to_string(error);
    return text;
  }

  PrivateTree tree;
  std::string screen;
  Co co;
};

}  // namespace qt7::test
