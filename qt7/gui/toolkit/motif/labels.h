// Texts and pictures of labels and buttons. Texts are Latin-1, as the databases have them.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void LabelSetString(Widget, std::string_view text);
void LabelSetStringLtoR(Widget, std::string_view text);  // line ends begin new lines
void LabelSetStringVertical(Widget, std::string_view text);
std::string vertical_text(std::string_view text, bool two_byte_characters);
void LabelSetPixmap(Widget, Pixmap, int width, int height);
void SetGrayInsensitive(Widget, std::string_view color_class);

std::string xms_value(XmString);  // its first segment
// The string belongs to the module and lives until the next call of the same operation.
XmString xms_OneString(std::string_view text);
XmString xms_OneStringLtoR(std::string_view text);

}  // namespace qt7
