#include "qt7/screens/execute/measure_screen.h"

#include <Xm/XmAll.h>

#include <array>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/server/events.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/typed_point.h"
#include "qt7/screens/common/feature_icon.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/common/readout.h"
#include "qt7/screens/display/hit_count.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/screens/run/scan_screens.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

enum MeasureButton { kHelp = 1, kClear = 2, kHit = 4, kOkButton = 8 };
enum FormErrorButton { kFormHelp = 2, kFormRetry = 4, kFormOk = 8 };

constexpr WidgetRow kParts[] = {
    {"", "MeasScreen", kPlain},
    {"xmeasTITLEframe", "MeasTitle", kAction},
    {"xmeasTITLEframe.xmeasTITLE", "MeasTitle", kAction},
    {"xmeasICON"},
    {"xmeasLABEL", "MeasIconLabel", kPlain},
    {"xmeasTIP", "MeasScreen", kPlain},
    {"xmeasTOOL", "MeasScreen", kPlain},
    {"xmeasDISP", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM.dispINSTRUCTframe", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM.dispINSTRUCTframe.xmeasINSTRUCT", "MeasInstruction", kPlain},
    {"xmeasDISP.dispFORM.dispTAKENframe.xmeasTAKEN", "MeasPointCt", kNotice},
    {"xmeasDISP.dispFORM.dispREQUIREDframe.xmeasREQUIRED", "MeasPointCt", kNotice},
    {"xmeasDISP.dispFORM.xdispTAKENLABEL", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM.xdispREQUIREDLABEL", "MeasWorkArea", kPlain},
    {"xmeasCOUNTERframe", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform", "Counters", kNotice},
    {"xmeasCMDS", "Toolbar", kFrame},
    {"xmeasCMDS.xmeasHELP", "Help", kAction, "HELP.ICN"},
    {"xmeasCMDS.xmeasCLEAR", "MeasClear", kAction, "MEAS_CLEAR.ICN", 650, 651},
    {"xmeasCMDS.xmeasHIT", "MeasHit", kAction, "MEAS_HIT.ICN", 652, 653},
    {"xmeasCMDS.xmeasOK", "OK", kYes, "OK.ICN"},
    {"xformFORM", "FormScreen", kPlain},
    {"xformFORM.xformMSG", "FormMessage", kPlain},
    {"xmeasCMDS.xformHELP", "Help", kAction, "HELP.ICN"},
    {"xmeasCMDS.xformRETRY", "FormRetry", kAction, "RESET.ICN", 654},
    {"xmeasCMDS.xformOK", "OK", kYes, "OK.ICN"},
};

struct MeasureForm {
  Form form;
  HitCount count;
  PositionReadout readout;
  FeatureIcon icon;
  std::string instruction;
  std::vector<std::string> places;  // of the hits
} screen;
Question hits("MeasureScreen", kMeasuringOn), form_error_question("FormErrScreen");

void show_parts(std::initializer_list<const char*> names, bool on) {
  for (const char* name : names) manage(screen.form[name], on);
}

void hide_buttons() { show_parts({"xmeasHELP", "xmeasCLEAR", "xmeasHIT", "xmeasOK"}, false); }

void xmeas_unmanage() {
  show_parts({"xmeasDISP"}, false);
  hide_buttons();
}

void show_form_error(bool on) {
  show_parts({"xformFORM", "xformHELP", "xformRETRY", "xformOK"}, on);
}

void show_text(const char* name, std::string_view text, WindowFont largest) {
  show_fitted(screen.form[name], text, largest);
}

// Hits

std::string instruction(int taken) {
  const auto next = static_cast<std::size_t>(taken);
  return screen.instruction + (next < screen.places.size() ? "\n" + screen.places[next] : "");
}

int show_hits(int taken) {
  HitView view;
  if (const int error = show_taken(screen.count, taken, view)) return error;
  show_hit_count(screen.form["xmeasTAKEN"], view.shown);
  if (!screen.places.empty()) show_text("xmeasINSTRUCT", instruction(view.shown), kFont24);
  if (!screen.count.in_batches) the_plot_view().UpdatePWPromptPts(taken, screen.count.required);
  if (view.complete) {
    hide_buttons();
    counter_doneresp();
    return 0;
  }
  Widget ok = screen.form["xmeasOK"];
  const bool ok_appears = view.ok && !XtIsManaged(ok);
  manage(screen.form["xmeasCLEAR"], view.clear);
  manage(ok, view.ok);
  if (ok_appears && !screen.count.in_batches) offer_button(ok);
  return 0;
}

void hits_changed(int taken) {
  if (const int error = show_hits(taken)) hits.answer(error);
}

// The probe has touched the part.
void xmeascmds_measresp() {
  if (!takes_hit(screen.count)) return;
  ++PointsRequested;
  hits_changed(screen.count.taken + 1);
}

// The position becomes a hit.
void xmeascmds_hit() {
  if (!takes_hit(screen.count)) return;
  std::array<std::string, 9> position;
  for (int i = 0; i < 9; ++i) position[i] = format_text("%f", new_counter()[i]);
  if (const int error = PutUserPoint(position))
    MsgeMsg("XMEAS", GetError(error));
  else
    hits_changed(screen.count.taken + 1);
}

void xmeascmds_clear() {
  if (drop_hit(screen.count)) hits_changed(screen.count.taken - 1);
}

// The word of the last hits before an error of the machine was dropped with it, but they are there.
void go_back_to_hits() {
  try_link_again();
  for (int uncounted = NumberToBeReadPB() - PointsRequested; uncounted > 0; --uncounted)
    xmeascmds_measresp();
  if (const int error = dcc_manual()) hits.answer(error);
}

int xmeas_counter(int event, CounterLevel& level) {
  switch (event) {
    case kNewHit:
      hits.command(kHit, "xmeascmds_measresp", xmeascmds_measresp)();
      return 1;
    case kNewPosition:
      return xmeas_NEWCOUNT(level);
    case kErrServo:
      if (PrteAskOk("", GetError(kErrServo))) return go_back_to_hits(), 1;
      hits.answer(kAbortFromPause);
      return 0;
  }
  lprintf(0x4000000, "%s: default - rc = %d\n", "xmeas_counter", event);
  if (event < 0) hits.answer(event);  // the link has given up, and no hit can be trusted
  return 1;
}

void show_request(MEASSCREEN& request) {
  if (std::exchange(request.TitleFlag, false)) show_text("xmeasTITLE", request.Title, kFont24);
  if (std::exchange(request.IconFlag, false))
    EEicon_draw(screen.icon, request.Icon, request.Arrow[0], request.Arrow[1]);
  if (std::exchange(request.TipFlag, false)) show_text("xmeasTIP", "Tip:  " + request.Tip, kFont14);
  if (std::exchange(request.ToolFlag, false))
    show_text("xmeasTOOL", "Tool: " + request.Tool, kFont14);
  if (std::exchange(request.LabelFlag, false)) {
    show_text("xmeasLABEL", request.Label, kFont24);
    show_text("xmeasINSTRUCT", request.Instruct, kFont24);
  }
  show_hit_count(screen.form["xmeasREQUIRED"], request.Required);
}

// The machine scans by itself; the operator then confirms what it has taken.
int scan_with_analog_probe(const MEASSCREEN& request) {
  if (const int error = the_scan_screens().xscan_entry(request.Label)) return error;
  screen.count.base = PointsInFile;
  return show_hits(PointsRequested);
}

int begin_measuring(const MEASSCREEN& request) {
  constexpr int kMeasureScreen = 4;
  if (const int error = CheckCtllinkError()) return error;  // of the moves that led here
  show_form_error(false);
  show_parts({"xmeasDISP", "xmeasHELP"}, true);
  show_parts({"xmeasHIT"}, without_controller() || !IsTTP());
  if (const int error = show_hits(request.Taken)) return error;
  x_up(screen.form.widget());
  if (request.ScreenType & kAnalogScan) return scan_with_analog_probe(request);
  return CheckMDP(CurFeat.comm_opt_num, false, kMeasureScreen, request.Label);
}

// The form error

void xmeas_form_create() {
  Question& question = form_error_question;
  question.print_key = question.command(kFormRetry, "xformcmds_retry", [&] { question.answer(1); });
  question.done_key = question.command(kFormOk, "xformcmds_ok", [&] { question.answer(0); });
  question.other_event = [](int event, CounterLevel& level) {
    if (event == kNewPosition) xmeas_NEWCOUNT(level);
    return 1;
  };
  on_press(screen.form["xformRETRY"], question.print_key);
  on_press(screen.form["xformOK"], question.done_key);
  on_press(screen.form["xformHELP"], question.help(kFormHelp, "xformcmds_help", "XFORMERR"));
}

}  // namespace

void xmeas_create() {
  const Form& form = screen.form = x_screen("xmeasFORM", kParts);
  screen.icon = {form["xmeasICON"]};
  screen.readout.attach(form["xmeasCOUNTERform"]);
  LabelSetString(form["xdispTAKENLABEL"], GetSID(4276));
  LabelSetString(form["xdispREQUIREDLABEL"], GetSID(4172));
  hits.print_key = hits.done_key = hits.command(kOkButton, "xmeascmds_ok", [] { hits.answer(0); });
  hits.other_event = xmeas_counter;
  on_press(form["xmeasOK"], hits.done_key);
  on_press(form["xmeasHIT"], hits.command(kHit, "xmeascmds_hit", xmeascmds_hit));
  on_press(form["xmeasCLEAR"], hits.command(kClear, "xmeascmds_clear", xmeascmds_clear));
  on_press(form["xmeasHELP"], hits.help(kHelp, "xmeascmds_help", "XMEAS"));
  xmeas_form_create();
}

int xmeas_NEWCOUNT(CounterLevel& level) { return screen.readout.show(level); }

int MeasureScreen(MEASSCREEN& request) {
  screen.count = {.required = request.Required,
                  .scan = (request.ScreenType & kScanScreen) != 0,
                  .in_batches = request.FlushPoints,
                  .more = XQ.more,
                  .stop = XQ.stop};
  screen.instruction = request.Instruct;
  screen.places = request.Places;
  show_request(request);
  const int result =
      hits.ask(request.Label + ": " + instruction(0), [&] { return begin_measuring(request); });
  xmeas_unmanage();
  request.Taken = screen.count.taken + screen.count.base;
  return result;
}

void MeasureScreenClear() {
  const BusyScope busy("MeasureScreenClear");
  if (current_sub_screen() == screen.form.widget()) x_down("MeasureScreenClear");
}

int FormErrScreen(double form_error) {
  double form_error_mm = form_error;
  SystemAxis(kLength, form_error_mm);
  if (!FM_bError || !(form_error_mm > form_error_limit)) return 0;
  lprintf(trace::kLevel, "%s: %f\n", "FormErrScreen", form_error);
  const std::string text = format_text("FORM ERROR: %10.4f", form_error);
  LabelSetString(screen.form["xformMSG"], text);
  show_form_error(true);
  const int result = form_error_question.ask(text, [] { return x_up(screen.form.widget()), 0; });
  show_form_error(false);
  return result;
}

}  // namespace qt7
