#include "printplot/source/sheet.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/plot/language/plot_file.h"
#include "qt7/plot/language/plot_fonts.h"

namespace qt7::driver {
namespace {

using namespace plot;

enum Result { kDrawn = 0, kNoFile = -1, kNoPath = -2, kBadLine = -3 };

// What all printers do otherwise than the screen: ink is dearer than light.
class PrinterRules {
 public:
  Command operator()(const PrinterFills& fills) { return allowed_ = fills; }
  Command operator()(const Arc& arc) const { return with_allowed_fill(arc); }
  Command operator()(const WholeArc& arc) const {
    return (*this)(Arc{arc.x, arc.y, arc.radius, 1.0 * arc.start, 1.0 * arc.extent, arc.fill});
  }
  Command operator()(const Ellipse& ellipse) const { return with_allowed_fill(ellipse); }
  Command operator()(Box box) const {
    box.fill = box.fill && allowed_.box;
    return box;
  }
  Command operator()(const ViewBox& box) const {
    return Box{box.x, box.y, box.width, box.height, 0};
  }
  Command operator()(const Marker& marker) const {
    if (marker.type == kDisc) return Move{marker.x, marker.y};
    return marker;
  }
  Command operator()(const auto& other) const { return other; }

 private:
  Command with_allowed_fill(auto arc) const {
    const bool is_circle = std::abs(arc.extent - arc.start) > 359;
    arc.fill = arc.fill && (is_circle ? allowed_.circle : allowed_.arc);
    return arc;
  }

  PrinterFills allowed_ = {.box = 0, .circle = 1, .arc = 1};
};

Result draw_lines(Printer& printer, const std::string& path, bool turned, Sheet& sheet) {
  Reader reader(Dialect::kDriver);
  if (path.empty()) return kNoPath;
  if (reader.open(path)) return kNoFile;
  PrinterRules rules;
  bool has_window = false;
  Command command;
  for (int result; (result = reader.next(command)) != kErrEndOfFile;) {
    const Window* window = std::get_if<Window>(&command);
    bool drawn = result == 0;
    if (drawn && has_window) {
      drawn = sheet.draw(std::visit(rules, command));
    } else if (drawn && window) {
      drawn = has_window = sheet.InitPlot(fit_to_page(printer, turned, *window));
    }
    if (drawn) continue;
    if (result) printer.damaged_line = reader.line_number();
    std::printf("Getplot: error in %s\n", std::string(reader.line()).c_str());
    return kBadLine;
  }
  if (has_window) return kDrawn;
  printer.damaged_line = std::max(reader.line_number(), 1);
  std::printf("Getplot: no WINDOW in %s\n", path.c_str());
  return kBadLine;
}

}  // namespace

bool DrawPlot(Printer& printer, std::string_view path, bool turned, Sheet& sheet) {
  ClosePlotFonts();  // every plot sees the font file as it is now
  const Result result = draw_lines(printer, std::string(path), turned, sheet);
  if (result != kDrawn) std::printf("ERROR: %s: error %d\n", printer.name(), result);
  return result == kDrawn;
}

}  // namespace qt7::driver
