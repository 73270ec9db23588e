// The screens that macros build and open.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "qt7/gui/macro/page_file.h"

namespace qt7 {

struct pcd;

struct MenuItem {
  int command = 0;
  int32_t option = 0;  // 0: the whole command
  std::string label, hint;
  std::optional<PageButton> button;  // none: it opens the palette
};

class MacroScreens {
 public:
  virtual ~MacroScreens() = default;

  // Both show the entries of MI; the second one while the screen is up. 1: the macro waits.
  virtual int inputscreen_manage() = 0;
  virtual int inputscreen_link() = 0;

  // 0 or an error.
  virtual int menu_MENUA(std::string_view picture) = 0;
  virtual int menu_ITEM(const MenuItem&) = 0;
  virtual int menu_SEPARATOR() = 0;
  virtual int menu_ENDMENU() = 0;
  virtual int menu_MENUB(const PageButton&) = 0;
  virtual void menu_MENUBset(int number) = 0;  // from 1
  virtual void menuab_set(bool by_name) = 0;

  // A command that was keyed in has been learned.
  virtual void keyed_command_done(const pcd&) = 0;
  virtual int view_blocks() = 0;
  // Options of the execute window.
  virtual bool& more_hits_in_run() = 0;
  virtual bool& stop_in_run() = 0;
};
MacroScreens& the_macro_screens();  // defined in each program's wiring.cpp

}  // namespace qt7
