#include "qt7/plot/commands/current_plot.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/paths.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/devices/checked_format.h"
#include "qt7/ipc/messages/print_messages.h"
#include "qt7/plot/commands/shown_model.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7::plot {

Engine& current_plot() {
  // Never destroyed: when the program ends, the display may have gone first.
  static Engine& engine = *new Engine(the_plot_screen(), program_settings().WritePLOTtoMETA);
  return engine;
}

PlotWords& plot_words() {
  static PlotWords words;
  return words;
}

int CloseDraw(bool at_once) {
  Engine& plot = current_plot();
  const bool had_window = plot.IsInitialized();
  const int result = plot.close(at_once);
  if (had_window && !plot.IsInitialized()) the_shown_model().InitCadData();
  return result;
}

ViewMapping start_pick() {
  the_shown_model().CadSetCounterPlane();
  return [](const Triple& point) { return the_shown_model().MapFromView(point); };
}

int name_bad_line(int result, std::string_view path) {
  if (result != kErrSyntax) return result;
  constexpr int kBadLineText = 30;
  const std::string text =
      format_numbers(GetTextPtr(kText80, kBadLineText), std::array{current_plot().bad_line()});
  set_explanation(result, text + " " + std::string(path.substr(path.rfind('/') + 1)));
  return result;
}

int print_plot(const char* caller, std::string_view path, int device, bool is_temporary) {
  if (current_plot().lost_lines_of(path)) return kErrWrite;
  if (file_size(path) <= 0) return error_about(kErrFileMissing, path);
  int32_t code = is_temporary ? int32_t{kPlotAndDelete} : spool::kPlot;
  if (device >= kFirstPrinterDevice && device <= kLastPrinterDevice)
    code = is_temporary ? spool::kPlotOnDeviceAndDelete : spool::kPlotOnDevice;
  return SendToPlotter(caller, code, path, device);
}

// In the order of the plot group's names, after the interpreter's two switches.
void UpdateRsvPLOT() {
  const Painter& state = current_plot().state();
  const Engine::Settings& settings = current_plot().settings();
  int entry = 2;
  const auto text = [&](std::string (*word)()) { bind_reserved_text(kRsvPlot, entry++, word); };
  const auto numbers = [&](const auto&... value) {
    (bind_reserved(kRsvPlot, entry++, &value), ...);
  };
  text([] { return plot_words().PLOTcolor; });
  text([] { return plot_words().PLOTcursor; });
  text([] { return plot_words().PLOTcurtype; });
  text([] { return current_plot().state().pen.font; });
  text([] { return plot_words().PLOTltype; });
  numbers(state.pen.width, state.transform.offset.x, state.transform.offset.y);
  text([] { return plot_words().PLOTunits; });
  numbers(plot_words().PLOTwidth, plot_words().PLOTheight);
  text([] { return plot_words().PLOTfile; });
  numbers(state.transform.scale.x, state.transform.scale.y);
  numbers(settings.printer_fills.box, settings.printer_fills.circle);
  numbers(state.clip.x, state.clip.y, state.clip.width, state.clip.height);
  numbers(state.transform.data_offset.x, state.transform.data_offset.y);
  numbers(settings.data_maximum.x, settings.data_maximum.y);
  text([] { return plot_words().PLOTviewcolor; });
  text([] { return plot_words().PLOTviewbcolor; });
  numbers(state.position.x, state.position.y, settings.printer_fills.arc);
  numbers(settings.screen_fills.box, settings.screen_fills.circle, settings.screen_fills.arc);
}

}  // namespace qt7::plot
