// The fonts that plots name: 24 standard ones from the language's file "plotfonts", and room for 16
// that a plot names by their X pattern.
#pragma once
#include <string>
#include <string_view>

namespace qt7::plot {

inline constexpr int kStandardFonts = 24;
inline constexpr int kPlotFonts = 40;

// Reads the file unless the table is filled; the look-ups below do that themselves.
void InitPlotFonts();
void ClosePlotFonts();  // the next look-up reads the file again

int GetPFIindex(std::string_view name);  // the name's entry; 0 for an unknown one
const std::string& x_font_name(int entry);
bool writes_japanese();  // then an X name is that of a font set

// Whether the name is one of two spellings, with or without an F in front.
bool CheckFontNames(std::string_view name, std::string_view name1, std::string_view name2);

}  // namespace qt7::plot
