#include "printplot/source/pen_colours.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <optional>

#include "printplot/source/outside_programs.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/config.h"

namespace qt7::driver {
namespace {

using Rgb = std::array<int, 3>;

constexpr int kLastColour = 255;
constexpr Rgb kWhite = {255, 255, 255};
constexpr Rgb kUsualPalette[] = {{0, 0, 0},   kWhite,      {255, 255, 0},   {255, 0, 0},
                                 {0, 255, 0}, {0, 0, 255}, {170, 170, 170}, {95, 158, 160}};

// White wouldn't show on paper, so the code file may name another colour for it.
Rgb on_paper(const Rgb& colour) {
  const std::string_view white = named_code("WHITEP");
  if (colour != kWhite || white.size() != 3) return colour;
  const auto part = [&](int n) { return static_cast<unsigned char>(white[n]); };
  return {part(0), part(1), part(2)};
}

std::string pen_instruction(int pen, const Rgb& colour) {
  const auto [red, green, blue] = on_paper(colour);
  return format_text("PC%1i,%1i,%1i,%1i;", pen, red, green, blue);
}

Pens usual_palette() {
  Pens pens;
  pens.definition = format_text("NP%1i;CR;", pens.count);
  for (int pen = 1; pen <= pens.count; ++pen)
    pens.definition += pen_instruction(pen, kUsualPalette[pen - 1]);
  return pens;
}

// The number of pens, and then each pen's plot colour, in rising order.
std::optional<std::string> ask_script(const Printer& printer, std::string_view plot_file) {
  constexpr const char* kScript = "/u/qt7/xeq/PlotColors";
  const std::string path = real_path(format_text("/u/tmp/vecplot1_%d", getpid()));
  if (!file_exists(kScript) || remove_file(path)) return {};
  std::string reply;
  const bool replied = run_shell(printer, {real_path(kScript), path, real_path(plot_file)}) &&
                       read_file(path, reply) == 0;
  std::remove(path.c_str());
  return replied ? std::optional(reply) : std::nullopt;
}

std::vector<std::string> colour_lines(const Printer& printer, PlotterLog& log) {
  const char* kind = printer.definition.colour ? "rgb" : "gray";
  std::string name = format_text("rgb/%cqt7%s", 'e' + IntConf(setting::kLanguage), kind);
  log.write("Colorfile = " + name + "\n");
  if (const auto lines = OPENDATAFILE(printer.name(), name)) return *lines;
  name = format_text("rgb/eqt7%s", kind);
  log.write("Colorfile (try English) = " + name + "\n");
  return OPENDATAFILE(printer.name(), name).value_or(std::vector<std::string>());
}

std::optional<Pens> GetPenColors(const Printer& printer, std::string_view plot_file,
                                 PlotterLog& log) {
  const std::string reply = ask_script(printer, plot_file).value_or("");
  const auto answers = split_lines(reply);
  if (answers.size() < 2) return {};
  const auto count = parse_integer(answers[0]);
  if (!count || *count < 1 || *count > kLastColour + 1) return {};
  const std::vector<std::string> colours = colour_lines(printer, log);
  const long long last = std::min<long long>(kLastColour, std::ssize(colours));

  Pens pens;
  pens.definition = format_text("NP%1lli;", *count);
  for (int pen = 1, previous = 0; pen < std::ssize(answers); ++pen) {
    const long long colour = parse_integer(answers[pen]).value_or(0);
    Rgb rgb;
    if (colour <= previous || colour > last ||
        std::sscanf(colours[colour - 1].c_str(), "%*d %*s %d %d %d", &rgb[0], &rgb[1], &rgb[2]) !=
            3)
      return {};
    previous = static_cast<int>(colour);
    pens.RasterPens[previous] = pen;
    pens.definition += pen_instruction(pen, rgb);
    if (on_paper(rgb) != rgb) log.write("Remapping WHITE pen: " + pen_instruction(pen, rgb) + "\n");
    log.write(format_text("RasterPens[%d] = %d; RGB = %d %d %d\n", previous, pen, rgb[0], rgb[1],
                          rgb[2]));
  }
  return pens;
}

}  // namespace

int Pens::pen_of(int colour) const {
  if (RasterPens.empty()) return (std::max(colour, 0) - 1) % count + 1;
  const auto found = RasterPens.find(colour);
  return found == RasterPens.end() ? 0 : found->second;
}

Pens choose_pens(const Printer& printer, std::string_view plot_file, PlotterLog& log) {
  const Definition& definition = printer.definition;
  const bool defines_pens = definition.hpgl_version == 2;
  if (definition.pens == 0 && defines_pens)
    return GetPenColors(printer, plot_file, log).value_or(usual_palette());
  Pens pens;
  if (definition.pens > 0) pens.count = definition.pens;
  if (defines_pens) pens.definition = format_text("NP%1i;", pens.count);
  return pens;
}

}  // namespace qt7::driver
