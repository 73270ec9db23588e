// The type of all windows, from the installation's font list and scaled with the screen.
//
// An entry of the list is the name of a core font, or names smooth faces:
//   proportional family, fixed-width family, style, height in pixels at 800 x 600
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// common.uil knows them by these numbers.
enum WindowFont {
  // Captions, messages and help; bold from kFont18 on.
  kFont10 = 0,
  kFont12,
  kFont14,
  kFont18,
  kFont24,
  kFontBig,
  // Reports, program lines and numbers; 80 columns of kFixed14 fit the screen.
  kFixed10,
  kFixed12,
  kFixed14,
  kFixed18,
  kFixed24,
  // What is read from the machine.
  kCounterFont,
  kHitsFont,
  kCaptionFont,  // of buttons
  kReportFont,   // kFixed14 in bold
  kWindowFonts
};

int ResourceFontCreate();  // from now on labels have kFont14, texts and lists kFixed14
XmFontList window_font(int font);
// For programs that name their fonts by the list's entries, from 0 to 14.
XmFontList listed_font(int entry, bool fixed_width);
void set_font(Widget, int font);  // of a label, button, text or list

// In pixels of the real screen.
int text_width(XmFontList, std::string_view line);
int line_height(XmFontList);
void GetCharWidthHeight(int font, int& width, int& height);  // of a digit

// Japanese texts need half the columns; no change otherwise.
void AdjustXmTextColumns(const char* name, Widget text, int columns);

}  // namespace qt7
