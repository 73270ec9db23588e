// The macro language, as learned commands and the frame meet it.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

class Macros {
 public:
  virtual ~Macros() = default;

  virtual int run_macro(const std::string& name, bool output, bool clear, bool now) = 0;
  // The running macro's frame keeps the first command that it added to the command buffer; null
  // when no macro runs.
  virtual void** macro_first_command() = 0;
  virtual int NumFeat(int more) = 0;
  virtual void merr_set_pcd(const pcd& record, int code) = 0;

  // Variables are written %NAME.
  virtual int vartab_get(std::string_view word, std::string& value) = 0;
  virtual int vartab_put(std::string_view name, std::string_view value) = 0;
  virtual int vartab_putlabel(std::string& name, std::string_view value) = 0;

  // Its screens: input, pages and keyboard.
  virtual bool has_pages() = 0;
  virtual std::string_view CpyPageName() = 0;  // the help key of the page shown
  virtual void MI_down() = 0;
  virtual void SetPageOn(bool on) = 0;
  virtual void menuab_switch(bool to_other) = 0;
  virtual void keyboard_switch(bool to_other) = 0;
};
Macros& the_macros();  // defined in each program's wiring.cpp

}  // namespace qt7
