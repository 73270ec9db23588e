#include "qt7/screens/measure/measure_screen.h"

#include <Xm/Xm.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/servo_errors.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/machine_state.h"
#include "qt7/screens/common/readout.h"
#include "qt7/screens/measure/counter_window.h"
#include "qt7/screens/measure/desk.h"
#include "qt7/screens/measure/feature_area.h"
#include "qt7/screens/measure/fields.h"
#include "qt7/screens/measure/hits.h"
#include "qt7/screens/measure/measure_form.h"
#include "qt7/screens/measure/probe_compensation.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

constexpr const char* kCatchUp = "meas_resume";

struct MeasureScreenState {
  const WorkArea* acq = nullptr;
  PositionReadout readout;
  const MacroFrame* frame = nullptr;  // of the command; its buttons' macros run in further ones
  bool shown = false;                 // for that frame
  bool open = false;                  // the command has begun, and is neither complete nor given up
  bool acting = false;
  bool behind = false;  // something has happened that it hasn't caught up with
} screen;

const WorkArea& work_area() { return acquires() && screen.acq ? *screen.acq : feature_area(); }

int meas_counter(int event, CounterLevel& level);

bool has_the_floor() {
  return is_measuring() && is_own_frame() && top_counter().handler == meas_counter;
}

// One action at a time; the screen then catches up with what happened meanwhile.
void act(const std::function<void()>& action) {
  const BusyScope busy("meascmds");
  screen.acting = true;
  let_buttons_act(false);
  action();
  screen.acting = false;
  let_buttons_act(screen.open);
}

void catch_up() {
  if (!has_the_floor()) return;
  screen.behind = false;
  // A button's macro may have left these changed.
  excl.set(1);
  IP = acquires() ? ShownPoints::kAcquisition : ShownPoints::kGeometry;
  act([] {
    count_touches(work_area().measresp);
    if (const int error = show_work_area_hits()) show_error(error);
  });
  if (!has_the_floor()) return;
  const int taken = PointsRequested + PointsInFile;
  const bool complete = !acquires() && completes_by_itself();
  if (!complete && !acquires() && is_offered(kMeasOk)) offer_button(button_widget(kMeasOk));
  journal_question("measure", format_text("%d of %d", taken, EE.required));
  if (complete) act(work_area().ok);
}

void run(MeasureButton button) {
  const WorkArea& area = work_area();
  switch (button) {
    case kMeasEsc:
      return area.esc();
    case kMeasHelp:
      return void(help_entry(acquires() ? "ACQUIRE" : "MEASURE"));
    case kMeasReset:
      return area.reset();
    case kMeasClear:
      return area.clear();
    case kMeasHit:
      return area.hit();
    case kMeasSubs:
      return meas_subs();
    case kMeasOk:
      return question_answered(), area.ok();
    case kMeasPrintKey:
      return area.printresp();
    default:
      return;
  }
}

void press(MeasureButton button) {
  if (!is_measuring()) return;
  // The macro of another button still waits for one that has failed.
  while (!is_own_frame() && top_frame()) pop_macrofile(kErrAborted);
  act([button] {
    count_touches(work_area().measresp);
    if (screen.open) run(button);
  });
  meas_resume();
}

// Nothing is lost by an error of the machine: the operator goes on with his hits.
void show_machine_error(int code) {
  if (screen.acting) return servo_dsp_error(code);
  act([code] { servo_dsp_error(code); });
  meas_resume();
}

int meas_counter(int event, CounterLevel& level) {
  if (event < 0) show_machine_error(event);
  if ((event == kNewHit || !acquires()) && has_new_touches()) screen.behind = true;
  if (event == kPrintButton && is_own_frame()) press(kMeasPrintKey);
  // DONE ends a feature with fewer hits than it asks for, if the fit has enough.
  if (event == kDoneButton && is_own_frame() && (!acquires() || is_offered(kMeasOk))) {
    me.answered_by_escape = done_is_escape_key();
    press(kMeasOk);
  }
  const int taken = event == kNewPosition ? geom_NEWCOUNT(level) : 1;
  if (screen.behind) catch_up();
  return taken;
}

void EE_init() {
  create_measure_form();
  create_fields();
  create_probe_compensation();
  Offline_init();
  screen.readout.attach(measure_form()["measCOUNTERform"]);
}

void frame_goes() {
  if (!screen.shown) return;
  if (top_frame() != screen.frame) return meas_resume();
  meas_down();
  work_area().left();
}

int EE_hook(int32_t command, int result, int32_t& subscription) {
  switch (command) {
    case QT_STARTUP:
      subscription = QT_INIT | QT_ENTER | QT_DEL | QT_SESSION | QT_ENDSESSION;
      break;
    case QT_INIT:
      EE_init();
      break;
    case QT_ENTER:
      enable_macro_buttons();
      forget_macro_settings();
      break;
    case QT_DEL:
      frame_goes();
      break;
    case QT_SESSION:
      screen_values().learn_more = IntConf(setting::kMoreHitsInLearn);
      bind_buttons(press);
      break;
    case QT_ENDSESSION:
      if (screen.shown) work_area().left();
      meas_down();
  }
  return result;
}

}  // namespace

void register_measure_screen() {
  set_hook("EE_hook", EE_hook);
  set_hook("CN_hook", CN_hook);
}

void set_acquisition_area(const WorkArea& area) {
  static WorkArea kept;
  screen.acq = &(kept = area);
}

int meas_entry(std::string_view caller) {
  const int result = meas_before(caller);
  return result < 0 ? result : meas_after(caller);
}

int meas_before(std::string_view) {
  const BusyScope busy("meas_before");
  if (acquires() && !screen.acq) return kErrNotOffered;
  work_area().chosen();
  EEconfig_set();
  fill_fields();
  return kOk;
}

int meas_after(std::string_view caller) {
  const BusyScope busy("meas_after");
  // A macro shows the screen before its command begins.
  screen.open = caller != "do_macro_element";
  screen.shown = true;
  screen.frame = top_frame();
  EE.up_for_feature = !acquires();
  if (const int error = set_counter(meas_counter, 0, kMeasuringOn, "meas_counter")) return error;
  excl.set(1);
  if (acquires()) {
    work_area().dispManage();
    if (const int error = show_work_area_hits()) return error;
  }
  if (!screen.open) show_hits_taken(0);
  m_up(measure_form().widget(), "MEASURE");
  if (caller == "arg_ok" || caller == "arg_acq")
    if (const int error = CheckMDP(D1->minor, false, kScreenOpens, varlate_get(*D1, 0)); error < 0)
      return error;
  let_buttons_act(screen.open && !screen.acting);
  meas_resume();
  return 1;
}

void meas_pause() {
  screen.open = false;
  let_buttons_act(false);
  RemoveCall(kCatchUp);
  pop_counter(meas_counter);
  excl.set(0);
  IP = ShownPoints::kNone;
}

void meas_down() {
  meas_pause();
  screen.shown = EE.up_for_feature = false;
  if (m_is('M')) m_down("meas_down");
}

void meas_resume() {
  if (!screen.open) return;
  screen.behind = true;
  RemoveCall(kCatchUp);
  AddCall(kCatchUp, catch_up);
}

bool is_measuring() { return screen.open && !screen.acting; }
bool is_own_frame() { return !screen.open || top_frame() == screen.frame; }

void prepare_work_area() { work_area().dispManage(); }

int show_work_area_hits() {
  const int result = work_area().dispTaken();
  remember_hits();
  return result;
}

int meascmds_hit() {
  if (!screen.open) return kErrNotOffered;
  work_area().hit();
  return kOk;
}

int meas_recall_features(std::span<const std::string> names) {
  int result = kOk;
  for (const std::string& name : names) {
    pcd Dt;
    result = do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsert}, Interpret::kRun, cmd::kRecall,
                    op::kRecallFeature, {{name}, {}});
    if (result < 0) break;
  }
  if (screen.open) (void)show_work_area_hits();
  return result;
}

int geom_NEWCOUNT(CounterLevel& level) { return screen.readout.show(level); }

}  // namespace qt7
