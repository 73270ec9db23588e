// Two dialogs that are complete in themselves: a choice from a list of buttons, and a message with
// a row of answers. Fill in the parts, call popup, and get the value of the answer.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/popups/dialog_parts.h"
#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {

class Box {
 public:
  explicit Box(std::string_view name) { box.name = name; }
  virtual ~Box() = default;
  Box(const Box&) = delete;

  int popup(std::string_view color_prefix);  // waits
  virtual int value() const { return CmdValue(commands); }

  BoxPart box;
  CommandPart commands;
  std::function<int(int value)> filter;  // 0: the box stays
  // Of the Escape key, where the usual answer starts the machine; 0: the key does nothing.
  std::optional<int> escape_answer;

 protected:
  virtual void layout() = 0;
  virtual void create() = 0;
  virtual std::string question() const = 0;
  void answer();  // ends the box when the value is one

 private:
  static void jog_key(JogKey);
  void close();
  void end(int value);
  bool busy_ = false;
};

struct SelectionItem {
  std::string text;  // none: a gap
  int value = 0;     // 0: a title
  int foreground = 0, background = 0;
};

class SelectionBox : public Box {
 public:
  using Box::Box;
  int value() const override;
  void choose(int item);

  std::vector<SelectionItem> items;
  int default_value = 0;
  int font = 4, spacing = 10, margin_width = 5, margin_height = 2, alignment = 1;

 private:
  void layout() override;
  void create() override;
  std::string question() const override;
  void highlight(int item);

  int item_width_ = 0, item_height_ = 0, highlighted_ = -1;
  std::vector<Widget> buttons_;
};

class MessageBox : public Box {
 public:
  using Box::Box;
  IconLabelPart heading;
  LabelPart message;

 private:
  void layout() override;
  void create() override;
  std::string question() const override { return message.text; }
};

}  // namespace qt7
