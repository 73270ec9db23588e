// The options of PLOT that open, close and divide a plot, use files, or ask the operator.
#include "qt7/plot/commands/plot_commands.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/plot/commands/plot_arguments.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/number_rows.h"

namespace qt7::plot {
namespace {

constexpr int kQuestionOverwrite = 100;

// The plotters of older programs have their limits; two of them lie on their side.
int check_rectangle(Co& co, int first_slot, int device, int unit) {
  if (device == kScreenDevice || device >= kFirstPrinterDevice) return kOk;
  const Point limit = Aspect2(device, current_plot().display_size()).in(unit);
  const int turned = device == 1 || device == 5 ? 1 : 0;
  for (int place = 0; place < 4; ++place)
    if (real(co, first_slot + (place ^ turned)) > (place % 2 == 0 ? limit.x : limit.y))
      return set_status(co, first_slot + place, kErrArgumentsNeeded);
  return kOk;
}

WindowStyle window_style(const Co& co) {
  const bool menu_wanted = integer_or(co, 8, 0) != 0, executing = cv()->LearnMode == kExecuteMode;
  return {.waits = integer_or(co, 7, 0) == 1,
          .has_menu = given(co, 9) && (menu_wanted || !executing),
          .page = given(co, 9) ? co.ar[9].arg.str() : "",
          .shows_icons = menu_wanted};
}

// PLOT/OPEN;unit,x,y,width,height,plot file,device,wait,show the menu,its page
int N_15000(Co& co, int) {
  if (current_plot().IsInitialized()) return kErrOpenAlready;
  Opening opening = {{co.ar[0].u.i, real(co, 1), real(co, 2), real(co, 3), real(co, 4)}};
  if (given(co, 5))
    if (const int error = file_argument(co, 5, kPlotFile, false, opening.file)) return error;
  for (int slot = 0; slot < 5; ++slot)
    if (const int status = co.ar[slot].ArgError) return status;
  if (integer_or(co, 6, 0) != 0) opening.device = device_argument(co, 6, kFirstPrinterDevice - 1);
  if (opening.device < 0) return opening.device;
  if (const int error = check_rectangle(co, 1, opening.device, opening.window.unit)) return error;
  opening.style = window_style(co);
  if (const int error = current_plot().open(opening)) return error;

  PlotWords& words = plot_words();
  words.PLOTunits = co.ar[0].arg.str();
  words.PLOTwidth = opening.window.width;
  words.PLOTheight = opening.window.height;
  if (given(co, 5)) {
    words.PLOTfile = co.ar[5].arg.str();
    lprintf(trace::kFormPlot, "PLOT/OPEN: PLOTfile == %s\n", words.PLOTfile.c_str());
  }
  return kOk;
}

// PLOT/CLOSE
int N_15001(Co&, int) { return CloseDraw(false); }

// PLOT/REPLAY;plot file,add,what is kept
int N_15002(Co& co, int) {
  std::string path;
  if (const int error = file_argument(co, 0, kPlotFile, true, path)) return error;
  const KeepState keep = given(co, 2) ? KeepState{co.ar[2].u.i} : KeepState::kWithFile;
  return name_bad_line(current_plot().PlotFile(path, integer_or(co, 1, 0) == 1, learning(), keep),
                       path);
}

// PLOT/PRINT;printer,plot file,scale
int N_15003(Co& co, int) {
  std::string path;
  if (const int error = file_argument(co, 1, kPlotFile, false, path)) return error;
  const int device = device_argument(co, 0, kFirstPrinterDevice);
  if (device == kScreenDevice) return set_status(co, 0, kErrNoSuchSwitch);
  return device < 0 ? device : print_plot("funcplot.c:N_15003", path, device);
}

// PLOT/VIEWPORT;x,y,width,height,x from,to,y from,to,fill,outline
int N_15021(Co& co, int) {
  Engine& plot = current_plot();
  if (given(co, 8)) plot_words().PLOTviewcolor = co.ar[8].arg.str();
  if (given(co, 9)) plot_words().PLOTviewbcolor = co.ar[9].arg.str();
  if (const int error = check_rectangle(co, 0, plot.settings().device, plot.state().transform.unit))
    return error;
  for (const int slot : {4, 6})
    if (real(co, slot) == real(co, slot + 1)) return set_status(co, slot, kErrArgumentsNeeded);
  return plot.ViewPort({real(co, 0), real(co, 1), real(co, 2), real(co, 3)},
                       {real(co, 4), real(co, 5), real(co, 6), real(co, 7)}, integer_or(co, 8, -1),
                       integer_or(co, 9, -1));
}

// LABEL = PLOT/CLICK;x,y of the read-out,its decimals
int N_15022(Co& co, int) {
  if (!current_plot().IsInitialized()) return kErrNotOpen;
  ReadOut read_out;
  if (given(co, 0) && given(co, 1) && real(co, 0) != -1)
    read_out = {ReadOut::kInPlot, {real(co, 0), real(co, 1)}, integer_or(co, 2, 0)};
  Triple position;
  if (const int error = GetButtonEvent(current_plot(), read_out, start_pick(), position))
    return error;

  FeatureRec feature;
  std::string name, element, extension;
  const int started = StartNewFeature(co, true, feature, name, element, extension);
  if (started < 0) return started;
  if (started == 1) feature.id = kPlotCursorRecord;
  for (int axis = 0; axis < 3; ++axis)
    if (const int error =
            PutNumericAXIS_(kPlotCursorRecord, number::plain_x + axis, position[axis], feature))
      return error;
  return UpdateFeatureFile(feature);
}

// PLOT/BITMAP;picture,x,y,colour,background
int N_15024(Co& co, int) {
  Bitmap bitmap = {real(co, 1), real(co, 2), integer_or(co, 3, 1), integer_or(co, 4, 2), ""};
  if (const int error = file_argument(co, 0, kIconFile, true, bitmap.file)) return error;
  return current_plot().draw(bitmap);
}

// PLOT/SAVEBITMAP;picture,x,y,width,height
int N_15025(Co& co, int) {
  if (!current_plot().IsInitialized()) return kErrNotOpen;
  std::string path;
  if (const int error = file_argument(co, 0, kIconFile, false, path)) return error;
  if (learning() && file_exists(path))
    if (const int refusal = the_operator().DoFileConfirm(kQuestionOverwrite, "", path))
      return set_status(co, 0, refusal);
  const auto size = [&](int slot) { return given(co, slot) ? real(co, slot) : kUsualSize; };
  return current_plot().WriteBitmap(path, real(co, 1), real(co, 2), size(3), size(4));
}

// PLOT/POINTER;shape,colour,background
int N_15027(Co& co, int) {
  plot_words().PLOTcurtype = co.ar[0].arg.str();
  current_plot().SetPlotCursorType({co.ar[0].u.i, co.ar[1].u.i, co.ar[2].u.i});
  return kOk;
}

// PLOT/WINDOW;x,y
int N_15029(Co& co, int) {
  current_plot().MovePlotWindow(real(co, 0), real(co, 1));
  return kOk;
}

constexpr HandlerRow kRows[] = {{op::kPlotOpen, N_15000},     {op::kPlotClose, N_15001},
                                {op::kPlotReplay, N_15002},   {op::kPlotPrint, N_15003},
                                {op::kPlotViewport, N_15021}, {op::kPlotClick, N_15022},
                                {op::kPlotBitmap, N_15024},   {op::kPlotSavebitmap, N_15025},
                                {op::kPlotPointer, N_15027},  {op::kPlotWindow, N_15029}};

}  // namespace

void register_plot_handlers() {
  add_handlers(kRows);
  register_drawing_handlers();
  register_form_plot_handlers();
  UpdateRsvPLOT();
}

}  // namespace qt7::plot
