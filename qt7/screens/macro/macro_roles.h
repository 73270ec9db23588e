// What the macro language with its screens is for the folders below it.
#pragma once
#include <string_view>

#include "qt7/gui/macro/macro_screens.h"
#include "qt7/gui/macro/macros_role.h"
#include "qt7/screens/macro/input_screen.h"
#include "qt7/screens/macro/keyboard_entry.h"
#include "qt7/screens/macro/menus.h"
#include "qt7/screens/macro/pages.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/run_record.h"

namespace qt7 {

class MacrosInWindow : public MacroLanguage {
 public:
  bool has_pages() override { return true; }
  std::string_view CpyPageName() override { return qt7::CpyPageName(); }
  void MI_down() override { qt7::MI_down(); }
  void SetPageOn(bool on) override { qt7::SetPageOn(on); }
  void menuab_switch(bool to_other) override { qt7::menuab_switch(to_other); }
  void keyboard_switch(bool to_other) override { qt7::keyboard_switch(to_other); }
};

class MacroWindows : public MacroScreens {
 public:
  int inputscreen_manage() override { return qt7::inputscreen_manage(); }
  int inputscreen_link() override { return qt7::inputscreen_link(); }
  int menu_MENUA(std::string_view picture) override { return qt7::menu_MENUA(picture); }
  int menu_ITEM(const MenuItem& item) override { return qt7::menu_ITEM(item); }
  int menu_SEPARATOR() override { return qt7::menu_SEPARATOR(); }
  int menu_ENDMENU() override { return qt7::menu_ENDMENU(); }
  int menu_MENUB(const PageButton& button) override { return qt7::menu_MENUB(button); }
  void menu_MENUBset(int number) override { qt7::menu_MENUBset(number); }
  void menuab_set(bool by_name) override { qt7::menuab_set(by_name); }
  void keyed_command_done(const pcd& record) override {
    show_keyed_command(record);
    key_set();
  }
  int view_blocks() override { return the_corrections().block_entry("view", "RunFunc"); }
  bool& more_hits_in_run() override { return XQ.more; }
  bool& stop_in_run() override { return XQ.stop; }
};

}  // namespace qt7
