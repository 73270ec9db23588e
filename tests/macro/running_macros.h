// A part is being learned, and macros run without a display.
#pragma once
#include <string>
#include <vector>

#include "qt7/cad/cad_roles.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/frame_hooks.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_error.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/measure/features/feature_commands.h"
#include "tests/interpreter/requests.h"
#include "tests/macro/stand_ins.h"

namespace qt7::test {

class RunningMacros : public Requests {
 protected:
  RunningMacros() {
    register_measuring_handlers();
    cad::register_cad_handlers();
    XdvName |= 0x2;  // no controller
    set_hook("buf_hook", buf_hook);
    set_hook("exec_hook", exec_hook);
    set_hook("misc_hook", misc_hook);
    // In place of the popup, and before the frame's variables go.
    set_hook("merr_hook", [this](int32_t command, int result, int32_t&) {
      if (command != QT_DEL) return result;
      if (result < 0) errors.push_back(result), error_line = top_frame()->line;
      for (const auto& [name, variable] : top_frame()->vtab) variables[name] = variable.value;
      return result;
    });
    register_macro_hooks();
    EXPECT_EQ(QT_startup(0), 0);
    EXPECT_EQ(QT_init(0), 0);
    EXPECT_EQ(cmd_read(), 0);
    begin();
  }
  ~RunningMacros() override {
    abort_macrofile(kErrAborted);
    buf_fin();
    reset_life_cycle();
  }

  void begin() {
    abort_macrofile(kErrAborted);
    EXPECT_EQ(compile("! learned\n", kLearnMode), 0);
    forget_global_variables();
    opened.clear();
    errors.clear();
    variables.clear();
  }
  void write(const std::string& name, const std::string& text) {
    std::filesystem::create_directories(tree("/u/qt7/usr_data/macro/english"));
    tree.write("/u/qt7/usr_data/macro/english/" + name, text);
  }
  static void go_on() {
    for (int turn = 0; turn < 1000 && NextCall();) ++turn;
    EXPECT_TRUE(IsEmptyCall());
  }
  // Until it ends or waits.
  void run(const std::string& text) {
    write("T.MAC", text);
    run_macro("T", true, true, true);
    go_on();
  }
  static void press_ok() { resume_macro(0), go_on(); }

  // Behind the first line, without blanks.
  std::string learned() {
    EXPECT_EQ(BuildAscii(), 0);
    std::string text = tree.read(kText);
    std::erase(text, ' ');
    return text.substr(text.find('\n') + 1);
  }

  std::vector<int> errors;
  int error_line = 0;
  std::map<std::string, std::string> variables;
};

}  // namespace qt7::test
