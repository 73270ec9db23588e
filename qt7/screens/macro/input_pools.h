// The prompts, fields and buttons of the input screen's work area. They are made once; each layout
// takes what it needs, in order. Places are pixels of a screen of 800 x 600.
#pragma once
#include <array>
#include <functional>
#include <string_view>
#include <vector>

#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void select_whole_text(Widget field);

class InputPools {
 public:
  using Action = std::function<void()>;
  static constexpr int kRow = 37, kLine = 27, kPromptWidth = 350, kFieldWidth = 150;

  // Buttons act only while `may_act` says so. `last_return`: Return was typed in the last field.
  void create(Widget work, std::function<bool()> may_act, Action last_return);

  void begin();
  void prompt(std::string_view text, int y, int width = kPromptWidth);
  Widget field(int x, int y, std::string_view text, int longest, int width = kFieldWidth);
  void arrow(int x, int y, Action);
  void next_select_group() { ++group_; }
  Widget select_button(std::size_t option, Action);
  Widget multi_button(std::size_t item, Action);
  void use(Widget widget) { used_.push_back(widget); }  // any other child of the work area
  void give_back_last() { used_.pop_back(); }
  void finish();  // shows what was taken and hides the rest

  Widget first_field() const { return fields_taken_ ? fields_[0] : nullptr; }

 private:
  struct Button {
    Widget widget = nullptr;
    Action action;
  };
  void make(Button&, const std::string& name, bool arrow = false);
  Widget take(Button&, Action);

  Widget work_ = nullptr;
  std::function<bool()> may_act_;
  std::array<Widget, kInputPrompts> prompts_ = {};
  std::array<Widget, kInputFields> fields_ = {};
  std::array<Button, kInputFields> arrows_;
  std::array<std::array<Button, kSelectOptions>, kInputSelects> selects_;
  std::array<Button, kMultiItems> multis_;
  int prompts_taken_ = 0, fields_taken_ = 0, arrows_taken_ = 0, group_ = -1;
  std::vector<Widget> used_;
};

}  // namespace qt7
