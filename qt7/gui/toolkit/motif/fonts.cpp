#include "qt7/gui/toolkit/motif/fonts.h"

#include <X11/Xft/Xft.h>
#include <Xm/XmAll.h>

#include <cstdio>
#include <map>
#include <string>

#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/fonts_locale.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"

// The system's texts are Latin-1, and with smooth type Motif hands them to Xft as if they were
// UTF-8. These two stand in front of Xft's own functions and read the bytes as what they are. So no
// text is converted on its way into a widget or out of it, and a letter is one byte in text fields.
void XftDrawStringUtf8(XftDraw* draw, const XftColor* color, XftFont* font, int x, int y,
                       const FcChar8* text, int length) {
  XftDrawString8(draw, color, font, x, y, text, length);
}

void XftTextExtentsUtf8(Display* display, XftFont* font, const FcChar8* text, int length,
                        XGlyphInfo* extents) {
  XftTextExtents8(display, font, text, length, extents);
}

namespace qt7 {
namespace {

struct FontRow {
  int entry;  // of the font list
  bool fixed_width = false;
  int percent = 100;  // of the entry's height
  auto operator<=>(const FontRow&) const = default;
};
constexpr FontRow kFontRows[kWindowFonts] = {{1},
                                             {3},
                                             {5},
                                             {7},
                                             {11},
                                             {12},
                                             {1, true},
                                             {3, true},
                                             {5, true},
                                             {7, true},
                                             {11, true},
                                             {11, true, 170},
                                             {11, true, 300},
                                             {7, false, 80},
                                             {7, true, 85}};

std::map<FontRow, XmFontList> loaded;

XFontStruct* load_font(const char* name) {
  if (XFontStruct* font = XLoadQueryFont(toolkit().display, name)) return font;
  std::printf("Font %s is missing, \"fixed\" takes its place\n", name);
  lprintf(0, "Font %s is missing, \"fixed\" takes its place\n", name);
  return XLoadQueryFont(toolkit().display, "fixed");
}

XFontSet load_font_set(const char* name) {
  char** missing = nullptr;
  int missing_count = 0;
  char* replacement = nullptr;
  XFontSet set = XCreateFontSet(toolkit().display, name, &missing, &missing_count, &replacement);
  std::printf(" fontname = %s\n", name);
  for (int i = 0; i < missing_count; ++i) std::printf(" Missing charset: %s\n", missing[i]);
  std::printf(" Default string for missing charsets is: %s\n", replacement ? replacement : "");
  if (missing) XFreeStringList(missing);
  return set;
}

XmFontList list_of(XmFontType type, void* font) {
  return XmFontListAppendEntry(
      nullptr, XmFontListEntryCreate(const_cast<char*>(XmFONTLIST_DEFAULT_TAG), type, font));
}

// Null when the entry doesn't name smooth faces.
XmFontList load_smooth(const char* name, const FontRow& row) {
  char proportional[80], fixed_width[80], style[80];
  double height = 0;
  if (std::sscanf(name, " %79[^,], %79[^,], %79[^,], %lf", proportional, fixed_width, style,
                  &height) != 4 ||
      !(height >= 1 && height <= 200))
    return nullptr;
  Display* display = toolkit().display;
  XftFont* font = XftFontOpen(display, DefaultScreen(display), XFT_FAMILY, XftTypeString,
                              row.fixed_width ? fixed_width : proportional, XFT_STYLE,
                              XftTypeString, style, XFT_PIXEL_SIZE, XftTypeDouble,
                              height * scale_factor() * row.percent / 100, nullptr);
  if (!font) return nullptr;
  Arg values[2];
  XtSetArg(values[0], XmNfontType, XmFONT_IS_XFT);
  XtSetArg(values[1], XmNxftFont, font);
  XmRendition rendition = XmRenditionCreate(
      toolkit().toplevel, const_cast<char*>(XmFONTLIST_DEFAULT_TAG), values, XtNumber(values));
  return XmRenderTableAddRenditions(nullptr, &rendition, 1, XmMERGE_NEW);
}

XmFontList load(const FontRow& row) {
  const char* name = GetFontDesc("ResourceFontCreate", row.entry);
  if (const XmFontList smooth = load_smooth(name, row)) return smooth;
  if (toolkit().language == kJapaneseInterface)
    if (XFontSet set = load_font_set(name)) return list_of(XmFONT_IS_FONTSET, set);
  XFontStruct* font = load_font(name);
  return font ? list_of(XmFONT_IS_FONT, font) : nullptr;
}

// Each is loaded when it is first used.
XmFontList font_of(const FontRow& row) {
  if (!toolkit().display) return nullptr;
  XmFontList& font = loaded[row];
  return font ? font : font = load(row);
}

}  // namespace

int ResourceFontCreate() {
  std::printf("LANGUAGE = %d\n", toolkit().language);
  loaded.clear();
  XtVaSetValues(toolkit().toplevel, XmNlabelRenderTable, window_font(kFont14), XmNbuttonRenderTable,
                window_font(kCaptionFont), XmNtextRenderTable, window_font(kFixed14), nullptr);
  return 0;
}

XmFontList window_font(int font) {
  return font < 0 || font >= kWindowFonts ? nullptr : font_of(kFontRows[font]);
}

XmFontList listed_font(int entry, bool fixed_width) { return font_of({entry, fixed_width}); }

void set_font(Widget widget, int font) {
  const bool shows_text = XmIsPrimitive(widget) || XmIsGadget(widget);
  if (const XmFontList list = window_font(font))
    XtVaSetValues(widget, shows_text ? XmNrenderTable : XmNlabelRenderTable, list, nullptr);
}

int text_width(XmFontList font, std::string_view line) {
  return font ? XmStringWidth(font, xms_OneString(line)) : 0;
}

int line_height(XmFontList font) { return font ? XmStringHeight(font, xms_OneString("0")) : 0; }

void GetCharWidthHeight(int font, int& width, int& height) {
  width = text_width(window_font(font), "0");
  height = line_height(window_font(font));
  lprintf(trace::kLevel, "GetCharWidthHeight: w = %d; h = %d\n", width, height);
}

void AdjustXmTextColumns(const char* name, Widget text, int columns) {
  if (toolkit().language != kJapaneseInterface) return;
  XtVaSetValues(text, XmNcolumns, columns / 2, nullptr);
  lprintf(trace::kLevel, "AdjustText(%s): newcol now %d\n", name, columns / 2);
}

}  // namespace qt7
