// Cursors and colours of all windows. Widgets are coloured by class names ("Toolbar"), which
// the colour file of the installation can change.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/fonts.h"

namespace qt7 {

// Standard colours, in the order of their palette index.
enum PaletteColor {
  kWhite = 0,
  kGray,
  kDimGray,
  kBlack,
  kGreen,
  kForestGreen,
  kRed,
  kYellow,
  kCyan,
  kBrown,
  kBlue,
  kPaletteColors
};
enum WindowCursor { kHandCursor = 0, kBusyCursor, kTextCursor, kArrowCursor, kWindowCursors };

int ResourceCreate();  // both of the following; the fonts come with the display
int ResourcePaletteCreate();
int ResourceCursorCreate();

unsigned long window_cursor(WindowCursor);
Pixel palette_color(int index);

Pixel GetPlotColorPixelQT7(std::string_view standard_name);
Pixel AllocNameColor(const char* x_color);
// kind 'S': the pair's number, -1 without one. Else a pixel; which 0: foreground, 1: background.
long GetPixelFGBG(char kind, std::string_view color_word, int which);

// What is remembered of a widget, so that UpdateQT7Colors can colour it again: nothing, a new
// entry, or the widget's entry replaced.
enum LabelMemory { kForgetLabel = 0, kAddLabel = 1, kReplaceLabel = 2 };
// The indices count where the colour file says nothing about the class.
void SetLabelFGBG(Widget, std::string_view color_class, int memory, int foreground, int background);
// lock: see CachCodePixmap. A leading '-' of the class swaps the colours.
void SetPixmapFGBG(Widget, std::string_view color_class, std::string_view icon_file, int lock,
                   int foreground, int background);

// Sensitive or not; a picture button that can't be used is pale.
void set_usable(Widget, bool on);

// Interface files name UID_create as creation callback of widgets whose font and colours they give
// by number; UID_resolve applies these to all that were created since.
void UID_create(Widget, void* record, void* reason);
void UID_resolve();
void UpdateQT7Colors();
void use_colour_file(std::string_view name);  // at once, in place of that of the settings

}  // namespace qt7
