#include "qt7/gui/toolkit/popups/boxes.h"

#include <Xm/XmAll.h>

#include <algorithm>

#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr int kButtonEdges = 4;

std::vector<Box*> open_boxes;  // one may be opened while another waits

}  // namespace

int Box::popup(std::string_view color_prefix) {
  box.color_prefix = color_prefix;
  busy_ = true;  // a press that comes before the wait has begun would end another one
  box.min_width = std::max(box.min_width, captions_width(commands));
  layout();
  CreateBoxPart(box);
  create();
  Widget usual_answer = CreateCmdPart(box, commands, [this](int item) {
    if (busy_) return;
    commands.pressed = item;
    answer();
  });
  BoxPopup(box);
  GrabTheFocus(usual_answer);
  open_boxes.push_back(this);
  the_toolkit_host().take_jog_keys(box.name, &Box::jog_key, false);
  busy_ = false;
  the_toolkit_host().question_asked(box.name, question());
  const int result = WaitLoop(box.name.c_str(), false);
  if (box.shell) close();  // nobody has answered: the run was ended
  return result;
}

void Box::answer() {
  if (busy_) return;
  busy_ = true;
  const int chosen = filter ? filter(value()) : value();
  if (chosen)
    end(chosen);
  else
    busy_ = false;
}

void Box::jog_key(JogKey key) {
  if (open_boxes.empty()) return;
  Box& box = *open_boxes.back();
  const bool escapes = key == JogKey::kEscape && box.escape_answer;
  if (const int given = escapes ? *box.escape_answer : box.value()) box.end(given);
}

void Box::close() {
  std::erase(open_boxes, this);
  the_toolkit_host().give_back_jog_keys(&Box::jog_key);
  widget_pop(box.shell);
  XtDestroyWidget(box.shell);
  box.shell = box.form = nullptr;
}

void Box::end(int value) {
  question_answered();
  close();
  WaitSet(box.name.c_str(), value, true);
}

// --- Selection box

void SelectionBox::layout() {
  int longest = 0;
  for (const SelectionItem& item : items)
    longest = std::max(longest, text_width(window_font(font), item.text));
  item_width_ = unscaled(longest) + 2 * margin_width + kButtonEdges;
  item_height_ = unscaled(line_height(window_font(font))) + 2 * margin_height + kButtonEdges;
  CalcCmd(commands);
  const int count = static_cast<int>(items.size()), around = 2 * box.margin_height;
  if (box.fixed_size) {
    BoundBox(box);
    if (count) spacing = (box.height - commands.button_size - around) / count - item_height_;
  } else {
    box.width = std::max(commands.width, item_width_ + 2 * box.margin_width);
    box.height = (item_height_ + spacing) * count + commands.button_size + around;
    BoundBox(box);
  }
  commands.width = box.width;
  item_width_ = box.width - 2 * box.margin_width;
}

void SelectionBox::create() {
  buttons_.assign(items.size(), nullptr);
  highlighted_ = -1;
  int y = box.margin_height, first = -1;
  for (int i = 0; i < static_cast<int>(items.size()); ++i, y += item_height_ + spacing) {
    const SelectionItem& item = items[i];
    if (item.text.empty()) continue;
    const bool is_button = item.value != 0;
    Widget widget = buttons_[i] = XtVaCreateWidget(
        item.text.c_str(), is_button ? xmPushButtonWidgetClass : xmLabelWidgetClass, box.form,
        XmNalignment, alignment, XmNmarginWidth, scaled(margin_width), XmNmarginHeight,
        scaled(margin_height), XmNfontList, window_font(font), XmNuserData,
        reinterpret_cast<XtPointer>(static_cast<intptr_t>(i)), nullptr);
    place(widget, box.margin_width, y, item_width_, item_height_);
    name_window(widget);
    let_return_press(widget);
    LabelSetString(widget, item.text);
    SetLabelFGBG(widget, box.color_prefix + (is_button ? "Label" : "Title"), kAddLabel,
                 item.foreground, item.background);
    XtManageChild(widget);
    if (!is_button) continue;
    on_press(widget, [this, i] { choose(i); });
    if (first < 0 || (default_value && item.value == default_value)) first = i;
  }
  highlight(first);
}

void SelectionBox::highlight(int item) {
  if (item < 0) return;
  if (highlighted_ >= 0)
    SetLabelFGBG(buttons_[highlighted_], box.color_prefix + "Label", kReplaceLabel,
                 items[highlighted_].foreground, items[highlighted_].background);
  SetLabelFGBG(buttons_[item], box.color_prefix + "LabelS", kReplaceLabel, items[item].background,
               items[item].foreground);
  highlighted_ = item;
}

std::string SelectionBox::question() const {
  std::string titles;
  for (const SelectionItem& item : items)
    if (item.value == 0) titles += item.text + '\n';
  return titles;
}

int SelectionBox::value() const {
  const int chosen = highlighted_ < 0 ? 0 : items[highlighted_].value;
  return CmdValue(commands) | chosen;
}

void SelectionBox::choose(int item) {
  highlight(item);
  if (commands.items.empty()) answer();
}

// --- Message box

void MessageBox::layout() {
  CalcIconLabel(heading);
  CalcLabelLtoR(message);
  CalcCmd(commands);
  const int around = 2 * box.margin_height;
  if (!box.fixed_size) {
    box.width = std::max({heading.width, message.width, commands.width}) + 2 * box.margin_width;
    box.height = heading.height + message.height + commands.button_size + around;
  }
  BoundBox(box);
  commands.width = box.width;
  message.height = box.height - heading.height - commands.button_size - around;
  message.width = heading.width = box.width - 2 * box.margin_width;
  heading.x_offset = message.x = box.margin_width;
  heading.y_offset = box.margin_height;
  message.y = heading.height + box.margin_height;
}

void MessageBox::create() {
  CreateIconLabelPart(box, heading);
  CreateLabelLtoRPart(box, message);
}

}  // namespace qt7
