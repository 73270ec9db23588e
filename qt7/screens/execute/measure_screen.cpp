#include "qt7/screens/execute/measure_screen.h"

#include <Xm/XmAll.h>

#include <array>
#include <iterator>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/format_text.h"
#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/upcalls.h"
#include "qt7/gui/core/counter_stack.h"
#include "qt7/gui/core/program_values.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/icon_cache.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/labels.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/busy_cursor.h"
#include "qt7/gui/window/help_window.h"
#include "qt7/gui/window/popups.h"
#include "qt7/gui/window/screen_stack.h"
#include "qt7/link/controller.h"
#include "qt7/link/events.h"
#include "qt7/link/wait.h"
#include "qt7/link/wait_loop.h"
#include "qt7/measure/datum_point.h"
#include "qt7/screens/display/hit_count.h"
#include "qt7/screens/display/position_text.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/store/feature_db.h"
#include "qt7/store/set_points.h"

namespace qt7 {
namespace {

enum MeasureButton { kHelp = 1, kClear = 2, kHit = 4, kOkButton = 8 };
enum FormErrorButton { kFormHelp = 2, kFormRetry = 4, kFormOk = 8 };

constexpr WidgetStyle kParts[] = {
    {"xmeasTITLEframe.xmeasTITLE", "MeasTitle"},
    {"xmeasLABEL", "MeasIconLabel", nullptr, kBlack},
    {"xmeasTIP", "MeasScreen", nullptr, kBlack},
    {"xmeasTOOL", "MeasScreen", nullptr, kBlack},
    {"xmeasDISP.dispFORM", "MeasWorkArea"},
    {"xmeasDISP.dispFORM.dispINSTRUCTframe", "MeasWorkArea"},
    {"xmeasDISP.dispFORM.dispINSTRUCTframe.xmeasINSTRUCT", "MeasInstruction", nullptr, kBlack},
    {"xmeasDISP.dispFORM.dispTAKENframe.xmeasTAKEN", "MeasPointCt", nullptr, kBlack},
    {"xmeasDISP.dispFORM.dispREQUIREDframe.xmeasREQUIRED", "MeasPointCt", nullptr, kBlack},
    {"xmeasDISP.dispFORM.xdispTAKENLABEL", "MeasWorkArea", nullptr, kBlack},
    {"xmeasDISP.dispFORM.xdispREQUIREDLABEL", "MeasWorkArea", nullptr, kBlack},
    {"xmeasCMDS", "Toolbar"},
    {"xmeasCMDS.xmeasHELP", "Help", "HELP.ICN"},
    {"xmeasCMDS.xmeasCLEAR", "MeasClear", "MEAS_CLEAR.ICN"},
    {"xmeasCMDS.xmeasHIT", "MeasHit", "MEAS_HIT.ICN"},
    {"xmeasCMDS.xmeasOK", "OK", "OK.ICN"},
    {"xmeasCOUNTERframe", "Counters"},
    {"xmeasCOUNTERframe.xmeasCOUNTERform", "Counters"},
    {"xformFORM", "FormScreen"},
    {"xformFORM.xformMSG", "FormMessage", nullptr, kBlack},
    {"xmeasCMDS.xformHELP", "Help", "HELP.ICN"},
    {"xmeasCMDS.xformRETRY", "FormRetry", "RESET.ICN"},
    {"xmeasCMDS.xformOK", "OK", "OK.ICN"},
};

constexpr const char* kCounters[] = {"xmeasCOUNTERX", "xmeasCOUNTERY", "xmeasCOUNTERZ",
                                     "xmeasCOUNTERA", "xmeasCOUNTERB", "xmeasCOUNTERW"};
static_assert(std::size(kCounters) == kPositionLabels);

struct MeasureForm {
  Widget form = nullptr, icon = nullptr, work_area = nullptr, taken = nullptr, required = nullptr;
  Widget help = nullptr, clear = nullptr, hit = nullptr, ok = nullptr;
  Widget form_error = nullptr, form_help = nullptr, form_retry = nullptr, form_ok = nullptr;
  std::array<Widget, kPositionLabels> counters = {};
  ButtonGroup buttons, form_buttons;
  HitCount count;
  Pixmap marked_icon = 0;  // a copy with an arrow drawn on it
} screen;

void xmeas_unmanage() {
  manage(screen.work_area, false);
  for (Widget button : {screen.help, screen.clear, screen.hit, screen.ok}) manage(button, false);
  CmdsSensitive(screen.buttons, ~0u, 0);
}

void xform_unmanage() {
  for (Widget part : {screen.form_error, screen.form_help, screen.form_retry, screen.form_ok})
    manage(part, false);
  CmdsSensitive(screen.form_buttons, ~0u, 0);
}

// Positions

int show_position(CounterLevel& level) {
  if (!WindowIsViewable(screen.form)) return 0;
  const FittedAxes fitted{HW.bWrist != 0, HW.bTable != 0};
  std::string text;
  for (int i = 0; i < kPositionLabels; ++i)
    if (position_text(static_cast<PositionLabel>(i), new_counter(), level.shown, fitted, text))
      LabelSetString(screen.counters[i], text);
  return 1;
}

// The icon

// A cross shows where on the part the hits belong.
void mark_icon(int x, int y) {
  constexpr int kArm = 5, kLineWidth = 4, kIconSize = 106;
  Display* display = toolkit().display;
  Pixmap picture = 0;
  XtVaGetValues(screen.icon, "labelPixmap", &picture, nullptr);
  if (x < 0 || y < 0 || picture == 0 || picture == 2) return;  // 2: the toolkit's "unspecified"
  const Window root = DefaultRootWindow(display);
  const unsigned depth = DefaultDepth(display, DefaultScreen(display));
  // The cached picture stays as it is for its other users.
  screen.marked_icon = XCreatePixmap(display, root, kIconSize, kIconSize, depth);
  XGCValues values;
  values.foreground = palette_color(kRed);
  values.line_width = kLineWidth;
  const GC gc = XCreateGC(display, screen.marked_icon, GCForeground | GCLineWidth, &values);
  XCopyArea(display, picture, screen.marked_icon, gc, 0, 0, kIconSize, kIconSize, 0, 0);
  XDrawLine(display, screen.marked_icon, gc, x - kArm, y, x + kArm, y);
  XDrawLine(display, screen.marked_icon, gc, x, y - kArm, x, y + kArm);
  XFreeGC(display, gc);
  LabelSetPixmap(screen.icon, screen.marked_icon, 0, 0);
}

void draw_icon(std::string_view path, const int arrow[2]) {
  CachCodePixmapUnlock(kIconPage);
  path.remove_prefix(path.rfind('/') + 1);
  SetPixmapFGBG(screen.icon, "MeasIcon", path, kIconPage, kBlack, kWhite);
  const Pixmap old = std::exchange(screen.marked_icon, 0);
  mark_icon(arrow[0], arrow[1]);
  if (old) XFreePixmap(toolkit().display, old);
}

// Hits

int xmeas_counter(int event, CounterLevel& level);

void end_measuring(const char* name, int result) {
  xmeas_unmanage();
  pop_counter(xmeas_counter);
  WaitSet(name, result, true);
}

int show_hits(int taken) {
  HitView view;
  if (const int error = show_taken(screen.count, taken, view)) return error;
  LabelSetString(screen.taken, std::to_string(view.shown));
  if (view.complete) {
    for (Widget button : {screen.help, screen.clear, screen.hit, screen.ok}) manage(button, false);
    counter_doneresp();
    return 0;
  }
  const bool ok_appears = view.ok && !XtIsManaged(screen.ok);
  manage(screen.clear, view.clear);
  manage(screen.ok, view.ok);
  if (ok_appears && !screen.count.in_batches) widget_warppointer(screen.ok, 20, 20);
  return 0;
}

void hits_changed(int taken) {
  if (const int error = show_hits(taken)) end_measuring("taken", error);
}

void hit_taken() {
  run_command(screen.buttons, kHit, "xmeascmds_measresp", [] {
    if (!takes_hit(screen.count)) return true;
    ++PointsRequested;
    hits_changed(screen.count.taken + 1);
    return true;
  });
}

// The position becomes a hit.
void hit_pressed() {
  run_command(screen.buttons, kHit, "xmeascmds_hit", [] {
    if (!takes_hit(screen.count)) return true;
    std::array<std::string, 9> position;
    for (int i = 0; i < 9; ++i) position[i] = format_text("%f", new_counter()[i]);
    if (const int error = upcalls().learn.PutUserPoint(position))
      MsgeError(error);
    else
      hits_changed(screen.count.taken + 1);
    return true;
  });
}

void clear_pressed() {
  run_command(screen.buttons, kClear, "xmeascmds_clear", [] {
    if (drop_hit(screen.count)) hits_changed(screen.count.taken - 1);
    return true;
  });
}

void done() {
  run_command(screen.buttons, kOkButton, "xmeascmds_doneresp", [] {
    end_measuring("xmeascmds_doneresp", 0);
    return false;
  });
}

int ask_about_error() {
  const bool go_on = PrteAskOk("", GetError(kErrServo));
  WaitSet("xmeas_counter", go_on ? 0 : kAbortFromPause, true);
  return go_on;
}

int xmeas_counter(int event, CounterLevel& level) {
  switch (event) {
    case kNewHit:
      hit_taken();
      return 1;
    case kPrintButton:
    case kDoneButton:
      done();
      return 1;
    case kNewPosition:
      return show_position(level);
    case kErrServo:
      return ask_about_error();
  }
  lprintf(0x4000000, "%s: default - rc = %d\n", "xmeas_counter", event);
  return 1;
}

void manage_for_measuring() {
  xform_unmanage();
  manage(screen.work_area, true);
  manage(screen.help, true);
  manage(screen.hit, without_controller() || !IsTTP());
}

void show_text(const char* path, std::string_view text) {
  LabelSetString(need_widget(screen.form, path), text);
}

void show_request(MEASSCREEN& request) {
  if (std::exchange(request.TitleFlag, false))
    show_text("xmeasTITLEframe.xmeasTITLE", request.Title);
  if (std::exchange(request.IconFlag, false)) draw_icon(request.Icon, request.Arrow);
  if (std::exchange(request.TipFlag, false)) show_text("xmeasTIP", "Tip:  " + request.Tip);
  if (std::exchange(request.ToolFlag, false)) show_text("xmeasTOOL", "Tool: " + request.Tool);
  if (std::exchange(request.LabelFlag, false)) {
    show_text("xmeasLABEL", request.Label);
    show_text("xmeasDISP.dispFORM.dispINSTRUCTframe.xmeasINSTRUCT", request.Instruct);
  }
}

// The form error

int xform_counter(int event, CounterLevel& level);

void end_form_error(uint32_t bit, const char* name, int answer) {
  run_command(screen.form_buttons, bit, name, [name, answer] {
    xform_unmanage();
    pop_counter(xform_counter);
    WaitSet(name, answer, true);
    return false;
  });
}
void retry_pressed() { end_form_error(kFormRetry, "xformcmds_retry", 1); }
void accept_pressed() { end_form_error(kFormOk, "xformcmds_ok", 0); }

int xform_counter(int event, CounterLevel& level) {
  if (event == kNewPosition) return show_position(level);
  if (event == kPrintButton) retry_pressed();
  if (event == kDoneButton) accept_pressed();
  return 1;
}

template <void (*action)()>
void on_press(Widget button) {
  on_activate(
      button, [](Widget, void*, void*) { action(); }, nullptr);
}

void measure_help() {
  run_command(screen.buttons, kHelp, "xmeascmds_help", [] { return help_entry("XMEAS"), true; });
}
void form_error_help() {
  run_command(screen.form_buttons, kFormHelp, "xformcmds_help",
              [] { return help_entry("XFORMERR"), true; });
}

}  // namespace

void xmeas_create(Widget execute_form) {
  screen.form = need_widget(execute_form, "xmeasFORM");
  SetLabelFGBG(screen.form, "MeasScreen", 1, kBlack, kGray);
  style_widgets(screen.form, kParts);
  const auto part = [](const char* path) { return need_widget(screen.form, path); };
  screen.icon = part("xmeasICON");
  screen.work_area = part("xmeasDISP");
  screen.taken = part("xmeasDISP.dispFORM.dispTAKENframe.xmeasTAKEN");
  screen.required = part("xmeasDISP.dispFORM.dispREQUIREDframe.xmeasREQUIRED");
  screen.help = part("xmeasCMDS.xmeasHELP");
  screen.clear = part("xmeasCMDS.xmeasCLEAR");
  screen.hit = part("xmeasCMDS.xmeasHIT");
  screen.ok = part("xmeasCMDS.xmeasOK");
  screen.form_error = part("xformFORM");
  screen.form_help = part("xmeasCMDS.xformHELP");
  screen.form_retry = part("xmeasCMDS.xformRETRY");
  screen.form_ok = part("xmeasCMDS.xformOK");
  Widget counters = part("xmeasCOUNTERframe.xmeasCOUNTERform");
  for (int i = 0; i < kPositionLabels; ++i) {
    screen.counters[i] = need_widget(counters, kCounters[i]);
    SetLabelFGBG(screen.counters[i], "Counters", kAddLabel, kBlack, kGray);
  }
  show_text("xmeasDISP.dispFORM.xdispTAKENLABEL", GetSID(4276));
  show_text("xmeasDISP.dispFORM.xdispREQUIREDLABEL", GetSID(4172));
  on_press<measure_help>(screen.help);
  on_press<clear_pressed>(screen.clear);
  on_press<hit_pressed>(screen.hit);
  on_press<done>(screen.ok);
  on_press<form_error_help>(screen.form_help);
  on_press<retry_pressed>(screen.form_retry);
  on_press<accept_pressed>(screen.form_ok);
}

int MeasureScreen(MEASSCREEN& request) {
  if (request.ScreenType & kAnalogScan) return kErrNotOffered;
  screen.count = {.required = request.Required,
                  .scan = (request.ScreenType & kScanScreen) != 0,
                  .in_batches = request.FlushPoints,
                  .more = XQ.more,
                  .stop = XQ.stop};
  show_request(request);
  // A press that comes before the wait has begun would end another one.
  CmdsSensitive(screen.buttons, ~0u, 0);
  manage_for_measuring();
  LabelSetString(screen.required, std::to_string(request.Required));
  set_counter(xmeas_counter, 0, kMeasuringOn, "xmeas_counter");
  int error = show_hits(request.Taken);
  x_up(screen.form);
  constexpr int kMeasureScreen = 4;
  if (error == 0) error = CheckMDP(CurFeat.comm_opt_num, false, kMeasureScreen, request.Label);
  if (error) {
    xmeas_unmanage();
    pop_counter(xmeas_counter);
    return error;
  }
  CmdsSensitive(screen.buttons, ~0u, ~0u);
  const int result = WaitLoop("MeasureScreen", false);
  request.Taken = screen.count.taken + screen.count.base;
  return result;
}

void MeasureScreenClear() {
  const BusyScope busy("MeasureScreenClear");
  xmeas_unmanage();
  xform_unmanage();
  if (current_sub_screen() == screen.form) x_down("MeasureScreenClear");
}

int FormErrScreen(double form_error) {
  if (!FM_bError || !(form_error > form_error_limit)) return 0;
  lprintf(trace::kLevel, "%s: %f\n", "FormErrScreen", form_error);
  show_text("xformFORM.xformMSG", format_text("FORM ERROR: %10.4f", form_error));
  xmeas_unmanage();
  for (Widget part : {screen.form_error, screen.form_help, screen.form_retry, screen.form_ok})
    manage(part, true);
  // As on the measure screen, no press counts before the wait.
  CmdsSensitive(screen.form_buttons, ~0u, 0);
  set_counter(xform_counter, 0, kMeasuringOff, "xform_counter");
  x_up(screen.form);
  CmdsSensitive(screen.form_buttons, ~0u, ~0u);
  return WaitLoop("FormErrScreen", false);
}

}  // namespace qt7
