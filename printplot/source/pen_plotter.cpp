#include "printplot/source/pen_plotter.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numbers>
#include <thread>
#include <utility>

#include "printplot/source/outside_programs.h"
#include "printplot/source/pen_colours.h"
#include "printplot/source/sheet.h"
#include "qt7/plot/language/clipping.h"
#include "qt7/plot/language/painter.h"
#include "qt7/plot/language/plot_fonts.h"
#include "qt7/plot/language/strokes.h"

namespace qt7::driver {
namespace {

using namespace plot;

// A plotter refuses an instruction with a greater number.
constexpr double kReach = 32767;
constexpr DotBox kInReach = {-kReach, -kReach, 2 * kReach, 2 * kReach};
constexpr std::size_t kBytesAtOnce = 16384;
constexpr double kPenWidthMm = 0.35;
constexpr double kUnseenOvality = 0.002;  // of the radius
constexpr char kEndOfText = 3;
constexpr std::string_view kHandshake = "\033.I20;;17:\033.N50;19:\033.M250:";

int units(double value) { return dround(std::clamp(value, -kReach, kReach)); }
bool in_reach(Dot dot) { return std::abs(dot.x) <= kReach && std::abs(dot.y) <= kReach; }
bool is_single_byte(char letter) { return static_cast<unsigned char>(letter) < 0x80; }
std::string label(const std::string& text) { return "LB" + text + kEndOfText + ";"; }

Dot on_circle(Dot centre, double radius, double angle_deg) {
  const double angle_rad = angle_deg * std::numbers::pi / 180;
  return {centre.x + std::round(std::cos(angle_rad) * radius),
          centre.y + std::round(std::sin(angle_rad) * radius)};
}

class PenPlotter : public Sheet {
 public:
  PenPlotter(Printer& printer, std::optional<PlotterFonts>& fonts, std::string_view path,
             bool turned)
      : printer_(printer),
        definition_(printer.definition),
        fonts_(fonts),
        path_(path),
        turned_(turned) {}

  bool InitPlot(const PageLayout& layout) override {
    log_.emplace(printer_.number);
    layout_ = layout;
    painter_ = layout.painter;
    start_plot();
    return works_;
  }

  bool draw(const Command& command) override {
    const Point before = painter_.position;
    if (const Line* line = std::get_if<Line>(&command)) stroke(at(before), at({line->x, line->y}));
    painter_.paint(command);
    std::visit([this](const auto& record) { plot(record); }, command);
    return works_;
  }

  // Whether the plotter has got everything.
  bool ClosePlot() {
    if (!log_) return true;
    PlotterOutput(named_code("END"));
    if (printer_.FFaft) PlotterOutput(named_code("FFAFT"));
    flush();
    printer_.page_is_empty = works_ && printer_.FFaft;
    return works_;
  }

 private:
  void start_plot() {
    const int width = static_cast<int>(std::max<double>(layout_.Width, layout_.printable.x));
    const int height = static_cast<int>(std::max<double>(layout_.Height, layout_.printable.y));
    if (printer_.FFbef) send_logged("FFBEF", named_code("FFBEF"));
    send_logged("BEGIN", named_code("BEGIN"));
    if (printer_.device.is_serial()) PlotterOutput(kHandshake);
    send_logged("Init", "IN;");
    send_logged("Paper", !is_version_2() ? std::string(printer_.paper_code("PGSZ"))
                         : turned_       ? format_text("PS%1i,%1i;", width, height)
                                         : format_text("PS%1i,%1i;", height, width));
    send_logged("CharSet", std::string(named_code("DEFCS")) + ";");
    if (!fonts_) fonts_ = ReadPlotterFonts(printer_.name(), *log_);
    send_logged("Fill", "FT1;");
    pens_ = choose_pens(printer_, path_, *log_);
    if (is_version_2()) send_logged("Pens", "WU0;PW.35;" + pens_.definition);
    send_logged("Rotate", printer_.paper_code(turned_ ? "LD" : "PT"));
    PlotterOutput("SP1;");
    log_->write(format_text("rot= %d; XW/YH= %d %d; w/h= %d %d; cw/ch= %d %d; use = %d %d\n",
                            turned_, static_cast<int>(layout_.printable.x),
                            static_cast<int>(layout_.printable.y), dround(painter_.range_size.x),
                            dround(painter_.range_size.y), layout_.Width, layout_.Height, width,
                            height));
  }

  // One function for each command that the plotter hears of. The painter has taken note of it.

  void plot(const Move&) {
    if (const Dot to = at(painter_.position); in_reach(to)) move_pen(to);
  }

  void plot(const Marker& marker) {
    const Point half_size = marker_half_size(marker, painter_.transform);
    const bool dashed = painter_.pen.dashes != kSolid;
    if (dashed) PlotterOutput(line_type(kSolid));
    for (const Stroke& points : marker_strokes(marker.type, {marker.x, marker.y}, half_size))
      for (std::size_t n = 1; n < points.size(); ++n) stroke(at(points[n - 1]), at(points[n]));
    if (dashed) PlotterOutput(line_type(painter_.pen.dashes));
  }

  void plot(const Arc& arc) {
    const Dot centre = at({arc.x, arc.y});
    const Point signed_radii = painter_.transform.size(arc.radius, arc.radius);
    const double radius = std::abs(signed_radii.x), radius_up = std::abs(signed_radii.y);
    double start = std::fmod(arc.start, 360), sweep = std::clamp(arc.extent, -360.0, 360.0);
    if (painter_.transform.scale.x < 0) start = 180 - start, sweep = -sweep;
    if (painter_.transform.scale.y < 0) start = -start, sweep = -sweep;
    const bool is_round = std::abs(radius - radius_up) <= std::max(kUnseenOvality * radius, 1.0);
    if (!is_round || !in_reach({std::abs(centre.x) + radius, std::abs(centre.y) + radius}))
      return arc_of_chords(centre, {radius, radius_up}, start, sweep);
    if (arc.fill && can_fill()) {
      move_pen(centre);
      PlotterOutput(is_version_2() ? format_text("WG%1i,%lf,%lf,2;PU;", units(radius), start, sweep)
                                   : format_text("WG%1i,%1i,%1i,2;PU;", units(radius),
                                                 static_cast<int>(start), static_cast<int>(sweep)));
    } else {
      move_pen(on_circle(centre, radius, start));
      PlotterOutput(format_text("PD;AA%1i,%1i,%1i,2;", units(centre.x), units(centre.y),
                                static_cast<int>(sweep)));
    }
    pen_at_.reset();
  }

  void plot(const Ellipse& e) {
    if (std::abs(e.width - e.height) <= 1e-8)
      plot(Arc{e.x, e.y, e.width / 2, e.start, e.extent, e.fill});
  }

  void plot(const Box& box) {
    const auto [corner, opposite] = corners(box.x, box.y, box.width, box.height);
    move_pen(corner);
    PlotterOutput(format_text("%s%1i,%1i;PU;", box.fill && can_fill() ? "RA" : "EA",
                              units(opposite.x), units(opposite.y)));
    pen_at_.reset();
  }

  void plot(const Clip& clip) {
    const auto [a, b] = corners(clip.x, clip.y, clip.width, clip.height);
    PlotterOutput(format_text("IW%1i,%1i,%1i,%1i;", units(std::min(a.x, b.x)),
                              units(std::min(a.y, b.y)), units(std::max(a.x, b.x)),
                              units(std::max(a.y, b.y))));
  }

  void plot(const Text& command) {
    const Dot start = at({command.x, command.y});
    if (!in_reach(start)) return;
    // They would end the label, and the rest would be obeyed.
    std::string text = command.text;
    std::erase_if(text, [](unsigned char letter) { return letter < ' ' || letter == 0x7f; });
    if (CurrFontLoaded < 0) plot(Font{painter_.pen.font});
    move_pen(start);
    if (definition_.is_japanese() && named_code("JIS").starts_with('1')) {
      label_by_runs(text);
    } else {
      convert(text);
      PlotterOutput(label(text));
    }
    pen_at_.reset();
  }

  void plot(const Font& font) {
    CurrFontWanted = font_entry(GetPFIindex(font.name));
    log_->write(format_text("LoadSetFont: %s - CurrFontWanted = %d; FontCt = %zu\n",
                            font.name.c_str(), CurrFontWanted, fonts_->entries.size()));
    select_font(CurrFontWanted);
  }

  void plot(const Colour& colour) {
    PlotterOutput(format_text("SP%1i;", pens_.pen_of(colour.number)));
  }
  void plot(const LineStyle& style) { PlotterOutput(line_type(style.dashes)); }
  void plot(const LineWidth& width) {
    if (is_version_2())
      PlotterOutput(format_text("PW%3.2lf;", std::max(width.dots, 0) * kPenWidthMm));
  }
  void plot(const auto&) {}

  // The plotter counts rows upwards.
  Dot at(Point point) const {
    const Dot dot = painter_.transform.dot(point);
    return {dot.x, layout_.Height - dot.y};
  }

  std::pair<Dot, Dot> corners(double x, double y, double width, double height) const {
    const Dot corner = at({x, y});
    const Point size = painter_.transform.size(width, height);
    return {corner,
            {corner.x + size.x, corner.y + (painter_.transform.turns_y() ? size.y : -size.y)}};
  }

  void move_pen(Dot to) {
    PlotterOutput(format_text("PU%1i,%1i;", units(to.x), units(to.y)));
    pen_at_ = to;
  }

  void stroke(Dot from, Dot to) {
    if (!clip_line(kInReach, from, to)) return;
    if (pen_at_ != from) move_pen(from);
    PlotterOutput(format_text("PD%1i,%1i;", units(to.x), units(to.y)));
    pen_at_ = to;
  }

  // The outline of an arc that is too large for the plotter, or that two scales make oval. The
  // chords come with rows that count downwards, hence the other signs.
  void arc_of_chords(Dot centre, Point radii, double start, double sweep) {
    const DotBox box = {centre.x - radii.x, centre.y - radii.y, 2 * radii.x, 2 * radii.y};
    const std::vector<Dot> points = arc_chords(kInReach, box, -start, -sweep);
    for (std::size_t n = 1; n < points.size(); ++n) stroke(points[n - 1], points[n]);
  }

  // Japanese letters come from the current font, the others from the one after it.
  void label_by_runs(std::string_view text) {
    while (!text.empty()) {
      const bool single = is_single_byte(text[0]);
      const auto end = std::ranges::find(text, !single, is_single_byte);
      std::string run = label(std::string(text.begin(), end));
      log_->write(
          format_text("LoadSetFont: NULL - CurrFontWanted = %d\n", CurrFontWanted + single));
      select_font(font_entry(CurrFontWanted + single));
      if (!single) convert(run);
      PlotterOutput(run);
      text = {end, text.end()};
    }
  }

  void convert(std::string& text) { works_ = works_ && JCLine(printer_, text); }

  int font_entry(int wanted) const { return std::min<int>(wanted, fonts_->entries.size() - 1); }

  void select_font(int entry) {
    if (std::exchange(CurrFontLoaded, entry) != entry)
      PlotterOutput(fonts_->selection(entry, definition_.hpgl_version, layout_.GSF, *log_));
  }

  static std::string_view line_type(int dashes) {
    return named_code(dashes == kShortDashes  ? "LTDOT"
                      : dashes == kLongDashes ? "LTDASH"
                                              : "LTDEF");
  }

  bool is_version_2() const { return definition_.hpgl_version == 2; }
  bool can_fill() const { return definition_.hpgl_version > 0; }

  void send_logged(const char* what, std::string_view instructions) {
    log_->write(format_text("%s Cmd= <", what).append(instructions).append(">\n"));
    PlotterOutput(instructions);
  }

  // Behind a serial line a plotter gets one instruction at a time. After a failure it gets nothing.
  void PlotterOutput(std::string_view instructions) {
    if (instructions.empty() || !works_) return;
    waiting_ += instructions;
    const bool serial = printer_.device.is_serial();
    if (serial || waiting_.size() >= kBytesAtOnce) flush();
    if (serial) std::this_thread::sleep_for(std::chrono::milliseconds(definition_.serial_pause_ms));
  }

  void flush() {
    works_ = works_ && printer_.send(waiting_);
    waiting_.clear();
  }

  Printer& printer_;
  const Definition& definition_;
  std::optional<PlotterFonts>& fonts_;
  std::string_view path_;
  bool turned_;

  std::optional<PlotterLog> log_;  // once the plot has begun
  PageLayout layout_;
  Painter painter_;  // without a canvas: it keeps position, pen and transform
  Pens pens_;
  std::optional<Dot> pen_at_;
  int CurrFontWanted = 0, CurrFontLoaded = -1;
  std::string waiting_;
  bool works_ = true;
};

}  // namespace

bool plot_with_pens(Printer& printer, std::optional<PlotterFonts>& fonts, std::string_view path,
                    bool turned) {
  PenPlotter plotter(printer, fonts, path, turned);
  const bool drawn = DrawPlot(printer, path, turned, plotter);
  const bool sent = plotter.ClosePlot();
  if (!sent) std::printf("ERROR: %s: Unable to plot\n", printer.name());
  return drawn && sent;
}

}  // namespace qt7::driver
