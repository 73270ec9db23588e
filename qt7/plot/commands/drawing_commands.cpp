// The options of PLOT that draw or choose what is drawn with: each is a command of the plot
// language.
#include <cmath>
#include <numbers>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/plot/commands/plot_arguments.h"
#include "qt7/plot/commands/plot_commands.h"
#include "qt7/plot/commands/plot_printf.h"
#include "qt7/store/argument_units.h"

namespace qt7::plot {
namespace {

constexpr int kTextValue = 1, kTextValueNameOrWord = 7;  // what a text's argument may be

int fill(const Co& co, int slot) { return integer_or(co, slot, kUsualFill); }
int draw(Command command) { return current_plot().draw(std::move(command)); }

// PLOT/MOVETO, LINETO, SCALE, OFFSET;x,y
template <class Pair>
int draw_pair(Co& co, int) {
  return draw(Pair{real(co, 0), real(co, 1)});
}

// x,y,marker,scaled,width,height
Marker marker_of(const Co& co) {
  const auto size = [&](int slot) { return given(co, slot) ? real(co, slot) : kUsualSize; };
  return {co.ar[2].u.i, real(co, 0), real(co, 1), integer_or(co, 3, 0), size(4), size(5)};
}

// PLOT/CURSOR
int N_15004(Co& co, int) {
  const Marker marker = marker_of(co);
  if (!is_writable(marker)) return kErrArgumentsNeeded;
  plot_words().PLOTcursor = co.ar[2].arg.str();
  current_plot().DrawCursor(marker);
  return kOk;
}

// PLOT/MARKER
int N_15005(Co& co, int) { return draw(marker_of(co)); }

// PLOT/STRING;x,y,text
int N_15006(Co& co, int) {
  std::string text;
  if (const int error = GetStringArg(co, 2, text, kTextValueNameOrWord))
    return set_status(co, 2, error);
  return draw(Text{real(co, 0), real(co, 1), text});
}

// PLOT/FONT
int N_15007(Co& co, int) { return draw(Font{co.ar[0].arg.str()}); }

// PLOT/LINEWIDTH
int N_15010(Co& co, int) { return draw(LineWidth{co.ar[0].u.i}); }

// PLOT/LINESTYLE
int N_15011(Co& co, int) {
  plot_words().PLOTltype = co.ar[0].arg.str();
  return draw(LineStyle{co.ar[0].u.i});
}

// PLOT/COLOR
int N_15012(Co& co, int) {
  plot_words().PLOTcolor = co.ar[0].arg.str();
  return draw(Colour{co.ar[0].u.i});
}

// PLOT/CIRCLE;x,y,radius,filled
int N_15013(Co& co, int) {
  return draw(Arc{real(co, 0), real(co, 1), real(co, 2), 0, 360, fill(co, 3)});
}

// PLOT/ARC;x,y,radius,start,extent,filled
int N_15014(Co& co, int) {
  double angles_rad[2];
  if (const int error = GetNewUnits(co, 3, kAngle, angles_rad)) return error;
  // To the decimals of a plot file, so that a full turn is 360 again.
  const auto degrees = [](double rad) { return std::round(rad * 180e6 / std::numbers::pi) / 1e6; };
  return draw(Arc{real(co, 0), real(co, 1), real(co, 2), degrees(angles_rad[0]),
                  degrees(angles_rad[1]), fill(co, 5)});
}

// PLOT/BOX;x,y,width,height,filled
int N_15015(Co& co, int) {
  const double width = real(co, 2), height = real(co, 3);
  return draw(Box{real(co, 0) + std::min(width, 0.0), real(co, 1) + std::min(height, 0.0),
                  std::abs(width), std::abs(height), fill(co, 4)});
}

// PLOT/WRITE;x,y,format,values
int N_15019(Co& co, int) {
  std::string format, text;
  if (const int error = GetStringArg(co, 2, format, kTextValue)) return set_status(co, 2, error);
  if (const int error = DoPlotPrintf(format, co, kLongestString, text)) return error;
  return draw(Text{real(co, 0), real(co, 1), text});
}

// PLOT/SETUP;three fills on paper,three on the screen,show the icons
int N_15026(Co& co, int) {
  if (const auto window = current_plot().window(); window && integer_or(co, 6, 0) != 0)
    window->plotMENUiconmanage();
  if (const int error = draw(PrinterFills{fill(co, 0), fill(co, 1), fill(co, 2)})) return error;
  return draw(ScreenFills{fill(co, 3), fill(co, 4), fill(co, 5)});
}

// PLOT/WARP;x,y,seconds
int N_15028(Co& co, int) { return draw(Warp{real(co, 0), real(co, 1), co.ar[2].u.i}); }

constexpr HandlerRow kRows[] = {{op::kPlotCursor, N_15004},
                                {op::kPlotMarker, N_15005},
                                {op::kPlotString, N_15006},
                                {op::kPlotFont, N_15007},
                                {op::kPlotLinewidth, N_15010},
                                {op::kPlotLinestyle, N_15011},
                                {op::kPlotColor, N_15012},
                                {op::kPlotCircle, N_15013},
                                {op::kPlotArc, N_15014},
                                {op::kPlotBox, N_15015},
                                {op::kPlotLineto, draw_pair<Line>},
                                {op::kPlotMoveto, draw_pair<Move>},
                                {op::kPlotScale, draw_pair<Scale>},
                                {op::kPlotOffset, draw_pair<Offset>},
                                {op::kPlotWrite, N_15019},
                                {op::kPlotSetup, N_15026},
                                {op::kPlotWarp, N_15028}};

}  // namespace

void register_drawing_handlers() { add_handlers(kRows); }

}  // namespace qt7::plot
