// The interpreter behind its one entry, on a private tree with an installation's vocabulary and
// settings.
#pragma once
#include <gmock/gmock.h>

#include <string>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/report/report_commands.h"
#include "qt7/store/program/command_records.h"
#include "tests/support/fakes.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {

using testing::HasSubstr;

inline constexpr const char* kText = "/u/qt7/part/P/program/P";

class Requests : public testing::Test {
 protected:
  Requests() {
    copy_vocabulary(tree);
    copy_settings(tree);
    for (const char* folder :
         {"program", "info", "buffer", "feature", "contour", "formraw", "plot", "stat", "cad"})
      std::filesystem::create_directories(tree("/u/qt7/part/P") / folder);
    use_status_segment(nullptr);
    fakes() = {};
    fakes().UpdateText = [this](std::string_view text) { screen += text; };
    fakes().fpxvaltalk = [](int) { return 0; };
    register_interpreter_handlers();
    register_report_handlers();
    // Two settings commands of other folders.
    static constexpr HandlerRow kRows[] = {{10200, [](Co&, int) { return 0; }},
                                           {40011, [](Co&, int) { return 0; }}};
    add_handlers(kRows);
    EXPECT_EQ(GuiInter(INITSYS), 0);
    std::string path;
    f_InitFiles("P", "P", path);
    XdvName = 0x800;
  }
  ~Requests() override {
    EXPECT_EQ(GuiInter(PURGEFILES), 0);
    fakes() = {};
    use_status_segment(nullptr);
  }

  void start(int run_mode) {
    cv()->LearnMode = run_mode;
    ASSERT_EQ(GuiInter(RESETALL), 0);
    ASSERT_EQ(GuiInter(RESETTREE), 0);
  }
  int compile(const std::string& text, int run_mode = kExecuteMode) {
    tree.write(kText, text);
    start(run_mode);
    return GuiInter(PREPROCBLK);
  }
  static int execute() {
    gm->co = {};
    return GuiInter(EXECPRE);
  }
  static int line(int code, const std::string& text) {
    gm->line = text;
    return GuiInter(code);
  }

  PrivateTree tree;
  std::string screen;
};

}  // namespace qt7::test
