#include "printplot/source/raster_output.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <string>

#include "qt7/foundation/text/format_text.h"

namespace qt7::driver {
namespace {

constexpr int kDotsOfByte = 8;
constexpr uint8_t kFirstDot = 0x80;

std::string_view GRS(int entry) { return named_code(format_text("GRS[%d]", entry)); }

// GRSRW and GRSDPI name an entry of GRS, GRSMOD and GRSDIV a byte of its first.
std::optional<std::size_t> place_named_by(std::string_view code) {
  const std::string_view bytes = named_code(code);
  if (bytes.size() != 1) return {};
  return static_cast<unsigned char>(bytes[0]);
}

// Dot-matrix printers: a byte is a column of eight dots, and a line has a pass for each colour.

constexpr int kRibbonColours = 7;
constexpr int8_t pcolors[16] = {-1, 1, 4, 4, 1, 4, 2, 1, 0, 0, 6, 0, 2, 4, 3, 2};  // by PageIndex
constexpr std::string_view LineSpacing = "\0333\030";  // 24/216 inch are eight dots

std::string pcmd(int ribbon_colour) { return format_text("\033r%d", ribbon_colour); }

std::string line_start(int dots) {
  std::string start(GRS(0));
  const auto low = place_named_by("GRSMOD"), high = place_named_by("GRSDIV");
  if (low && high && std::max(*low, *high) < start.size()) {
    start[*low] = static_cast<char>(dots % 256);
    start[*high] = static_cast<char>(dots / 256);
  }
  return start;
}

// The pass of a colour without dots is empty.
std::array<std::string, kRibbonColours> band_of(const PaperView& view, int top, bool in_colour) {
  std::array<std::string, kRibbonColours> passes;
  for (int row = 0; row < kDotsOfByte; ++row)
    for (int column = 0; column < view.dots_of_line(); ++column) {
      const uint8_t dot = view.dot(column, top + row);
      if (dot == kNoInk) continue;
      std::string& pass = passes[in_colour ? pcolors[dot] : 0];
      pass.resize(view.dots_of_line());
      pass[column] |= static_cast<char>(kFirstDot >> row);
    }
  return passes;
}

bool print_bands(Printer& printer, const PaperView& view) {
  const bool in_colour = printer.definition.colour;
  const std::string start = line_start(view.dots_of_line());
  printer.RecoverFromPlotnb = view.dots_of_line();
  if (in_colour && !printer.send(LineSpacing)) return false;
  for (int top = 0; top < view.rows(); top += kDotsOfByte) {
    auto passes = band_of(view, top, in_colour);
    std::string bytes;
    if (in_colour) {
      for (int colour = 0; colour < kRibbonColours; ++colour) {
        bytes += pcmd(colour);
        if (!passes[colour].empty())
          bytes.append(start + passes[colour]).append(named_code("GREND1"));
      }
    } else {
      passes[0].resize(view.dots_of_line());
      bytes = start + passes[0];
    }
    if (!printer.send(bytes.append(named_code("GREND")))) return false;
  }
  return !in_colour || printer.send(pcmd(0));
}

// PCL printers: a byte is eight dots of a row, and a row in colour has three planes of light.

constexpr int kRedLight = 4, kGreenLight = 2, kBlueLight = 1;

int MapColor(uint8_t dot) {
  if (dot == kNoInk) return kRedLight | kGreenLight | kBlueLight;
  return dot == kRed ? kRedLight : dot == kGreen ? kGreenLight : dot == kBlue ? kBlueLight : 0;
}

std::string raster_start(const Printer& printer, int width) {
  constexpr std::size_t kEntries = 10;
  const int resolution = printer.definition.x_resolution;
  std::string start;
  for (std::size_t entry = 0; entry < kEntries && !GRS(entry).empty(); ++entry) {
    std::string sequence(GRS(entry));
    const std::size_t number = sequence.find("%d");
    if (number != sequence.npos && place_named_by("GRSRW") == entry)
      sequence.replace(number, 2, std::to_string(width));
    else if (number != sequence.npos && place_named_by("GRSDPI") == entry)
      sequence.replace(number, 2, std::to_string(resolution));
    start += sequence;
  }
  return start;
}

// A plane ends with 'V', the last one of a row with 'W'.
template <typename IsSet>
void append_plane(std::string& bytes, const std::vector<uint8_t>& row, char end, IsSet is_set) {
  bytes += format_text("\033*b%zu%c", row.size() / kDotsOfByte, end);
  for (std::size_t first = 0; first < row.size(); first += kDotsOfByte) {
    unsigned byte = 0;
    for (int n = 0; n < kDotsOfByte; ++n) byte = byte << 1 | (is_set(row[first + n]) ? 1 : 0);
    bytes += static_cast<char>(byte);
  }
}

bool print_rows(Printer& printer, const PaperView& view) {
  const bool in_colour = printer.definition.colour;
  // The printer fills a row up to the raster's width with 0, which in colour is black.
  const int paper_dots = static_cast<int>(printer.definition.x_resolution * printer.paper.width);
  const int columns = in_colour ? view.dots_of_line() : view.columns();
  const int bytes_of_row = (columns + kDotsOfByte - 1) / kDotsOfByte;
  if (!printer.send(raster_start(printer, in_colour ? columns : paper_dots))) return false;
  printer.RecoverFromPlotnb = bytes_of_row;
  std::vector<uint8_t> dots(bytes_of_row * kDotsOfByte);
  for (int row = 0; row < view.rows(); ++row) {
    for (int column = 0; column < std::ssize(dots); ++column) dots[column] = view.dot(column, row);
    std::string bytes;
    if (in_colour) {
      std::ranges::transform(dots, dots.begin(), MapColor);
      for (const int light : {kRedLight, kGreenLight, kBlueLight})
        append_plane(bytes, dots, light == kBlueLight ? 'W' : 'V',
                     [=](int dot) { return dot & light; });
    } else {
      append_plane(bytes, dots, 'W', [](int dot) { return dot != kNoInk; });
    }
    if (!printer.send(bytes)) return false;
  }
  return true;
}

}  // namespace

bool PrintBits(Printer& printer, const PaperView& view) {
  if (GRS(0).empty()) {
    std::printf("ERROR: %s: no code GRS[0] starts graphics; see CONFIG and the code file\n",
                printer.name());
    return false;
  }
  if ((printer.FFbef || printer.ffpending) && !printer.Eject()) return false;
  printer.page_is_empty = printer.ffpending = false;
  if (!(printer.definition.kind == kLaser ? print_rows : print_bands)(printer, view)) return false;
  printer.RecoverFromPlotnb = 0;
  return true;
}

}  // namespace qt7::driver
