#include "printplot/source/plotter_fonts.h"

#include <cstdio>

#include "qt7/foundation/text/text.h"
#include "qt7/plot/printers/printer_files.h"

namespace qt7::driver {
namespace {

// Of the first four the lowest one counts.
enum MaskBit {
  kWholeFont = 0x1,
  kWithoutSize = 0x2,
  kWithoutPosture = 0x4,
  kSetAndFace = 0x8,
  kCharacterSize = 0x10,
  kSlant = 0x20,
};
constexpr int kUsualMask = kSetAndFace | kCharacterSize | kSlant;
constexpr std::size_t kFewestEntries = 8;

bool read_entry(const std::string& line, PlotterFont& font) {
  return std::sscanf(line.c_str(), "%d %d %lf %lf %lf %lf %d %d %d %lf", &font.character_set,
                     &font.spacing, &font.pitch, &font.height, &font.character_width_cm,
                     &font.character_height_cm, &font.posture, &font.stroke_weight, &font.typeface,
                     &font.slant) == 10;
}

// What is wrong with the file; the entries in front of that count.
std::string read_font_file(const char* caller, PlotterFonts& fonts) {
  const std::string_view name = StripTrailing(named_code("FONTS"));
  const auto lines = name.empty() ? std::nullopt : OPENDATAFILE(caller, name);
  if (!lines) return "No font file";
  for (const std::string& line : *lines) {
    if (&line == &lines->front()) {
      if (std::sscanf(line.c_str(), "%d", &fonts.FontMask) != 1)
        return "Unknown font FontMask\n " + line;
    } else if (PlotterFont font; read_entry(line, font)) {
      fonts.entries.push_back(font);
    } else {
      return "Unknown font description\n " + line;
    }
  }
  return "";
}

std::string font_definition(const PlotterFont& f, int mask, double GSF) {
  if (mask & kWholeFont)
    return format_text("SD1,%1i,2,%1i,3,%lf,4,%lf,5,%1i,6,%1i,7,%1i;SS;", f.character_set,
                       f.spacing, f.pitch / GSF, f.height * GSF, f.posture, f.stroke_weight,
                       f.typeface);
  if (mask & kWithoutSize)
    return format_text("SD1,%1i,2,%1i,5,%1i,6,%1i,7,%1i;SS;", f.character_set, f.spacing, f.posture,
                       f.stroke_weight, f.typeface);
  if (mask & kWithoutPosture)
    return format_text("SD1,%1i,2,%1i,6,%1i,7,%1i;SS;", f.character_set, f.spacing, f.stroke_weight,
                       f.typeface);
  return format_text("SD1,%1i,7,%1i;SS;", f.character_set, f.typeface);
}

}  // namespace

std::string PlotterFonts::selection(int entry, int hpgl_version, double GSF,
                                    PlotterLog& log) const {
  const PlotterFont& font = entries[entry];
  std::string instructions;
  const auto add = [&](const std::string& what, const std::string& instruction) {
    log.write(" " + what + "; " + instruction + "\n");
    instructions += instruction;
  };
  if (FontMask & (kWholeFont | kWithoutSize | kWithoutPosture | kSetAndFace)) {
    if (hpgl_version == 2)
      add("Charset", font_definition(font, FontMask, GSF));
    else
      add("Standard Font", format_text("CS%1i;SS;", font.character_set));
  }
  if (FontMask & kCharacterSize)
    add("SImask",
        format_text("SI%lf,%lf;", font.character_width_cm * GSF, font.character_height_cm * GSF));
  if (FontMask & kSlant) add("SLmask", format_text("SL%lf;", font.slant));
  return instructions;
}

PlotterFonts ReadPlotterFonts(const char* caller, PlotterLog& log) {
  PlotterFonts fonts = {kUsualMask, {}};
  if (const std::string fault = read_font_file(caller, fonts); !fault.empty()) {
    const std::string message = format_text("%s: %s\n", caller, fault.c_str());
    std::fputs(message.c_str(), stdout);
    log.write(message);
  }
  if (fonts.FontMask < 0) fonts.FontMask = kUsualMask;
  if (fonts.entries.size() < kFewestEntries) fonts.entries.resize(kFewestEntries);
  return fonts;
}

}  // namespace qt7::driver
