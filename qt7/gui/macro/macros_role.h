// The macro language for learned commands and the frame, as far as it needs no screen.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/frame/macro_error.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/interpreter/run/request.h"

namespace qt7 {

class MacroLanguage : public Macros {
 public:
  int run_macro(const std::string& name, bool output, bool clear, bool now) override {
    return qt7::run_macro(name, output, clear, now);
  }
  void** macro_first_command() override { return top_frame() ? &top_frame()->buf : nullptr; }
  int NumFeat(int more) override { return qt7::NumFeat(more); }
  // The record's line is the one that the interpreter read last.
  void merr_set_pcd(const pcd&, int code) override { qt7::merr_set_pcd(gm->co, code); }
  int vartab_get(std::string_view word, std::string& value) override {
    return qt7::vartab_get(word, value);
  }
  int vartab_put(std::string_view name, std::string_view value) override {
    return qt7::vartab_put(name, value);
  }
  int vartab_putlabel(std::string& name, std::string_view value) override {
    return qt7::vartab_putlabel(name, value);
  }
};

}  // namespace qt7
