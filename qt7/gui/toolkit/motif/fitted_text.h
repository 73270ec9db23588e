// Texts that are never cut: broken at the label's width, in the largest type in which all fits.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/fonts.h"

namespace qt7 {

// The label keeps the size that its layout gives it, and the text is fitted again when that
// changes. largest: kFont10 to kFontBig, or kFixed10 to kFixed24.
void show_fitted(Widget label, std::string_view text, WindowFont largest);

// A click turns the page of a text that is too long. False while it is (again) at its first page.
bool page_was_turned(Widget label);

// Widths and heights are pixels of the real screen. Lines break at blanks where there are any.
std::string wrap_to_width(std::string_view text, XmFontList, int width);
int wrapped_height(std::string_view text, XmFontList, int width);

// For text that was written in columns: what follows two or more blanks stays in line.
std::string keep_columns(std::string_view text, XmFontList);

}  // namespace qt7
