// The parts of dialogs that are built from a description: a box, labels, icons and a bar of picture
// buttons, with the arithmetic that sizes and places them, in pixels of a screen of 800 x 600.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct BoxPart {
  std::string name;  // also the window's title
  bool centred = true;
  int x = 0, y = 0;  // of a centred box: away from the centre
  int min_width = 0, min_height = 0;
  int width = 0, height = 0;
  int margin_width = 10, margin_height = 10;
  bool fixed_size = false;
  std::string color_prefix;  // of its classes: "...Form", "...Label"
  Widget shell = nullptr, form = nullptr;
};

struct CommandItem {
  std::string name;
  int position = 1;  // 1, 2.. from the left; -1, -2.. from the right
  int value = 0;
  int foreground = 0, background = 0;
};
struct CommandPart {
  std::vector<CommandItem> items;
  int default_value = 0;
  int spacing = 10;
  int button_size = 50;
  int width = 0;
  int pressed = -1;  // index of the item
};

struct LabelPart {
  std::string text;
  int font = 3;
  int x = 0, y = 0, width = 0, height = 0;
  int margin_width = 5, margin_height = 2;
  int alignment = 1;  // centred
  int foreground = 0, background = 3;
  int char_width = 0, char_height = 0;
};
struct IconPart {
  std::string name;
  int x = 0, y = 0, width = 0, height = 0;
  int foreground = 0, background = 3;
};
struct IconLabelPart {
  IconPart icon;
  LabelPart label;
  int x_offset = 0, y_offset = 0, width = 0, height = 0;
};

// Sizes. The character size comes from the font unless it is set already.
void CalcLabel(LabelPart&);
void CalcLabelLtoR(LabelPart&);  // of several lines
void CalcCmd(CommandPart&);
void CalcIconLabel(IconLabelPart&);
void BoundBox(BoxPart&);
void BoundIconLabel(IconLabelPart&);
int captions_width(const CommandPart&);  // of the narrowest bar that shows them all
int command_x(const CommandPart&, const CommandItem&);

Widget CreateBoxPart(BoxPart&);
Widget CreateLabelPart(const BoxPart&, const LabelPart&);
Widget CreateLabelLtoRPart(const BoxPart&, const LabelPart&);
void CreateIconLabelPart(const BoxPart&, IconLabelPart&);
// pressed gets the index of the button's item. Answers the button of the default value, if any.
Widget CreateCmdPart(const BoxPart&, const CommandPart&, std::function<void(int item)> pressed);
void BoxPopup(const BoxPart&);
int CmdValue(const CommandPart&);

}  // namespace qt7
