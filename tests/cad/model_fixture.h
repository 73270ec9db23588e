// A part program with an empty CAD model, and a window of 200 x 100 mm for those who open it.
#pragma once
#include "qt7/cad/cad_roles.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/wiring.h"
#include "qt7/interpreter/commands/feature_commands.h"
#include "qt7/plot/commands/current_plot.h"
#include "tests/interpreter/running_program.h"
#include "tests/plot/paper_screen.h"

namespace qt7::test {

using testing::HasSubstr;
using testing::Not;

// A pick waits again after each click, and the operator goes on from where he was.
class ModelScreen : public PaperScreen {
  struct Window : NotedWindow {
    int follow_pointer(const plot::Pointer&, const Follower& follower) override {
      while (!pointer_path.empty()) {
        const auto [dot, clicked] = pointer_path.front();
        pointer_path.erase(pointer_path.begin());
        if (const std::optional<int> result = follower(dot, clicked)) return *result;
      }
      return answer;
    }
  };
  std::shared_ptr<plot::PlotWindow> open_window(const plot::DotBox&,
                                                const plot::WindowStyle&) override {
    return window = std::make_shared<Window>();
  }
};

class ModelTest : public RunningProgram {
 protected:
  static inline const std::string kFolder = "/u/qt7/part/P/cad/";

  ModelTest() {
    copy_settings(tree);
    InitConfigure();
    register_feature_handlers();
    cad::register_cad_handlers([](const plot::FeatureClick& click, std::string_view) {
      return cad::shown_model().GetFeatureClick(click);
    });
    cad::model().InitCadData();
  }
  ~ModelTest() override { plot::CloseDraw(true); }

  void lines(std::string_view program) {
    for (const std::string_view line : split_lines(program))
      if (line.find_first_not_of(' ') != line.npos) {
        ASSERT_EQ(run(std::string(line)), 0) << line;
      }
  }
  // Names with their values: "'A.X=1 'A.Y=2".
  static void expect_values(std::string_view pairs) {
    for (const std::string_view pair : split_words(pairs)) {
      const std::size_t equals = pair.find('=');
      double value = 0;
      ASSERT_EQ(expr(pair.substr(0, equals), value), 0) << pair;
      EXPECT_NEAR(value, std::stod(std::string(pair.substr(equals + 1))), 1e-5) << pair;
    }
  }

  int read(const std::string& text, const std::string& arguments = "METRIC, DEGREES") {
    tree.write(kFolder + "M", text);
    return run("CAD/READ; M, NO, " + arguments);
  }
  std::string written(const std::string& arguments = "METRIC, DEGREES, BOTH") {
    EXPECT_EQ(run("CADMAN/WRITE; OUT, " + arguments), 0);
    return tree.read(kFolder + "OUT");
  }

  static NotedWindow& open_window() {
    EXPECT_EQ(plot::current_plot().open({{plot::kMillimetres, 0, 0, 200, 100}}), 0);
    return *only<ModelScreen>().window;
  }
  std::string drawn() { return tree.read("/u/tmp/cadplot"); }
  std::string redrawn() {
    EXPECT_EQ(run("CADMAN/PAN; 0, 0, 0"), 0);
    return drawn();
  }
};

}  // namespace qt7::test
