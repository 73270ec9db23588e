// In place of the screens: what macros hand to them is noted.
#pragma once
#include <string>
#include <vector>

#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/macro_screens.h"
#include "tests/support/stand_ins.h"

namespace qt7::test {

inline std::vector<std::string> opened;

class NotedScreens : public MacroScreens {
  static int note(std::string what, int result = 0) { return opened.push_back(what), result; }
  int inputscreen_manage() override { return note("input", kMacroWaits); }
  int inputscreen_link() override { return note("link", kMacroWaits); }
  int menu_MENUA(std::string_view) override { return 0; }
  int menu_ITEM(const MenuItem& item) override { return note(item.label + ": " + item.hint); }
  int menu_SEPARATOR() override { return 0; }
  int menu_ENDMENU() override { return 0; }
  int menu_MENUB(const PageButton&) override { return 0; }
  void menu_MENUBset(int) override {}
  void menuab_set(bool) override {}
  void keyed_command_done(const pcd&) override {}
  int view_blocks() override { return kErrNotOffered; }
  bool& more_hits_in_run() override { return more_; }
  bool& stop_in_run() override { return stop_; }
  bool more_ = false, stop_ = false;
};

class NotedArguments : public NoLearnScreens {
  int arg_manage(bool with_errors) override {
    if (with_errors) return kErrNotOffered;
    return opened.push_back(pcd_title(*AR.record)), kMacroWaits;
  }
};

}  // namespace qt7::test
