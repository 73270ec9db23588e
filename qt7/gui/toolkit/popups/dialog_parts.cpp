#include "qt7/gui/toolkit/popups/dialog_parts.h"

#include <Xm/XmAll.h>

#include <algorithm>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr int kAroundIcon = 15, kAroundButton = 6, kCaptionedWidth = 148;

struct Face {
  const char* name;
  const char* icon;
  const char* color_class;
  int says;
};
constexpr Face kFaces[] = {{"ESC", "ESC.ICN", "Escape", 601},
                           {"EXEC_YES", "EXEC_YES.ICN", "StateYesDCCMsg", 607},
                           {"EXEC_NO", "EXEC_NO.ICN", "StateNoDCCMsg", 1302},
                           {"", "OK.ICN", "OK", 600}};

const Face& face_of(std::string_view name) {
  return *std::find_if(std::begin(kFaces), std::end(kFaces) - 1,
                       [name](const Face& face) { return face.name == name; });
}

// Letters of a proportional face can be wider than the character size says.
int line_width(LabelPart& part, std::string_view line) {
  if (part.char_width == 0) {
    GetCharWidthHeight(part.font, part.char_width, part.char_height);
    part.char_width = unscaled(part.char_width);
    part.char_height = unscaled(part.char_height);
  }
  return std::max(static_cast<int>(line.size()) * part.char_width,
                  unscaled(text_width(window_font(part.font), line)));
}

Widget create_label(const BoxPart& box, const LabelPart& part, bool lines) {
  if (part.text.empty()) return nullptr;
  Widget label = XtVaCreateWidget(part.text.c_str(), xmPushButtonWidgetClass, box.form, XmNfontList,
                                  window_font(part.font), XmNalignment, part.alignment,
                                  XmNmarginWidth, scaled(part.margin_width), XmNmarginHeight,
                                  scaled(part.margin_height), XmNshadowThickness, 0,
                                  XmNhighlightThickness, 0, XmNtraversalOn, False, nullptr);
  place(label, part.x, part.y, part.width, part.height);
  if (lines)
    LabelSetStringLtoR(label, part.text);
  else
    LabelSetString(label, part.text);
  SetLabelFGBG(label, box.color_prefix + "Label", kAddLabel, part.foreground, part.background);
  XtManageChild(label);
  return label;
}

}  // namespace

void CalcLabel(LabelPart& part) {
  if (part.text.empty()) return;
  part.width = line_width(part, part.text) + 2 * part.margin_width;
  part.height = part.char_height + 2 * part.margin_height;
}

void CalcLabelLtoR(LabelPart& part) {
  if (part.text.empty()) return;
  int lines = 0, longest = 0;
  std::size_t start = 0;
  while (start < part.text.size()) {
    const std::size_t end = std::min(part.text.find_first_of("\r\n", start), part.text.size());
    longest = std::max(longest, line_width(part, part.text.substr(start, end - start)));
    ++lines;
    start = end + 1;
  }
  part.width = longest + 2 * part.margin_width;
  part.height = std::max(lines, 1) * part.char_height + 2 * part.margin_height;
}

void CalcCmd(CommandPart& part) {
  int most = 0, least = 0;
  for (const CommandItem& item : part.items) {
    most = std::max(most, item.position);
    least = std::min(least, item.position);
  }
  if (part.items.empty()) part.button_size = 0;
  part.width = (most - least) * (part.button_size + part.spacing);
}

void CalcIconLabel(IconLabelPart& part) {
  CalcLabel(part.label);
  part.width = part.icon.width + part.label.width;
  part.height = std::max(part.icon.height, part.label.height);
  if (part.width) part.width += kAroundIcon;
  if (part.height) part.height += kAroundIcon;
}

void BoundBox(BoxPart& part) {
  part.width = std::max(part.width, part.min_width);
  part.height = std::max(part.height, part.min_height);
}

void BoundIconLabel(IconLabelPart& part) {
  LabelPart& label = part.label;
  if (const int y = (part.icon.height - label.height) / 2; y > 0) label.y = y;
  if (const int x = (part.width - part.icon.width - label.width) / 2; x > 0) label.x = x;
  part.icon.x += part.x_offset;
  part.icon.y += part.y_offset;
  label.x += part.x_offset;
  label.y += part.y_offset;
  label.width = std::min(label.width, part.width);
  label.height = std::min(label.height, part.height);
}

int captions_width(const CommandPart& part) {
  return static_cast<int>(part.items.size()) * (kCaptionedWidth + kAroundButton) + kAroundButton;
}

int command_x(const CommandPart& part, const CommandItem& item) {
  const int step = part.button_size + part.spacing;
  return std::max(0, item.position < 0 ? step * item.position + part.width + part.spacing
                                       : step * (item.position - 1));
}

Widget CreateBoxPart(BoxPart& box) {
  box.shell = make_popup_shell(box.name.c_str(), box.name);
  box.form =
      XtVaCreateWidget("form", xmFormWidgetClass, box.shell, XmNwidth, scaled(box.width), XmNheight,
                       scaled(box.height), XmNresizePolicy, XmRESIZE_NONE, nullptr);
  SetLabelFGBG(box.form, box.color_prefix + "Form", kAddLabel, kWhite, kGray);
  XtManageChild(box.form);
  return box.form;
}

Widget CreateLabelPart(const BoxPart& box, const LabelPart& part) {
  return create_label(box, part, false);
}

Widget CreateLabelLtoRPart(const BoxPart& box, const LabelPart& part) {
  return create_label(box, part, true);
}

void CreateIconLabelPart(const BoxPart& box, IconLabelPart& part) {
  BoundIconLabel(part);
  const IconPart& icon = part.icon;
  if (!icon.name.empty()) {
    Widget label = XtVaCreateWidget(icon.name.c_str(), xmLabelWidgetClass, box.form, nullptr);
    place(label, icon.x, icon.y, icon.width, icon.height);
    const Face& face = face_of(icon.name);
    SetPixmapFGBG(label, face.color_class, face.icon, kIconButton, icon.foreground,
                  icon.background);
    XtManageChild(label);
  }
  CreateLabelPart(box, part.label);
}

Widget CreateCmdPart(const BoxPart& box, const CommandPart& part,
                     std::function<void(int item)> pressed) {
  if (part.items.empty()) return nullptr;
  Widget usual = nullptr;
  Widget bar = XtVaCreateManagedWidget(
      "bar", xmFormWidgetClass, box.form, XmNleftAttachment, XmATTACH_FORM, XmNrightAttachment,
      XmATTACH_FORM, XmNbottomAttachment, XmATTACH_FORM, XmNheight, scaled(part.button_size),
      XmNresizePolicy, XmRESIZE_NONE, nullptr);
  SetLabelFGBG(bar, "Toolbar", kAddLabel, kBlack, kGray);
  CommandPart row = part;  // with room for captions, and a margin at both ends
  row.button_size = kCaptionedWidth;
  row.spacing = kAroundButton;
  row.width -= 2 * kAroundButton;
  for (int i = 0; i < static_cast<int>(part.items.size()); ++i) {
    const CommandItem& item = part.items[i];
    const Face& face = face_of(item.name);
    Widget button = make_button(bar, item.name.c_str(), face.color_class, face.icon,
                                GetTextPtr(kText20, face.says));
    SetPixmapFGBG(button, face.color_class, face.icon, kIconButton, item.foreground,
                  item.background);
    place(button, kAroundButton + command_x(row, item), kAroundButton / 2, kCaptionedWidth,
          part.button_size - kAroundButton);
    on_press(button, [pressed, i] { pressed(i); });
    if (item.value == CmdValue(part)) usual = button;
  }
  return usual;
}

void BoxPopup(const BoxPart& box) {
  int x = box.x, y = box.y;
  if (box.centred) {
    x += (kLayoutWidth - box.width) / 2;
    y += (kLayoutHeight - box.height) / 2;
  }
  widget_push(box.shell, window_cursor(kHandCursor), x, y);
}

int CmdValue(const CommandPart& part) {
  if (part.pressed >= 0 && part.pressed < static_cast<int>(part.items.size()))
    return part.items[part.pressed].value;
  if (part.default_value || part.items.empty()) return part.default_value;
  return part.items.front().value;
}

}  // namespace qt7
