#include "qt7/gui/frame/counter_stack.h"

#include <algorithm>
#include <array>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/servo_errors.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/learn/ways/way_by_hand.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/link/controller.h"
#include "qt7/link/running_program.h"

namespace qt7 {
namespace {

constexpr std::size_t kNameLength = 15;

struct Counters {
  std::array<CounterLevel, kCounterLevels> levels;
  int top = 0;
  double latest[9] = {};
  bool done_pending = false, discard_done = false;
  bool by_escape = false;      // the done response that is due or being offered
  bool machine_moves = false;  // a command under computer control runs
};
Counters counters;

CounterLevel& top_level() { return counters.levels[counters.top]; }

void draw_all_again(CounterLevel& level) { std::ranges::fill(level.shown, kNotShown); }

void drop_done() {
  if (counters.discard_done) counters.done_pending = counters.discard_done = false;
}

// While a program runs, an error of the machine must reach it, so that it doesn't go on from a
// place that the probe never reached. Only a screen that takes hits deals with the error itself.
bool screens_take_errors() {
  return !the_running_program().ProgramRuns() || top_level().mode == kMeasuringOn;
}

int read_event(bool takes_errors) {
  const int event = (takes_errors ? GetNewCounter : look_at_counter)(counters.latest);
  if (event == kNewHit || event == kPrintButton) ring_bell();
  if (event == kNewPosition) watch_hand(scales_now());
  return event;
}

bool is_jog_key(int event) { return event == kPrintButton || event == kDoneButton; }

void offer(int event) {
  const auto taken = [event](int number) {
    CounterLevel& level = counters.levels[number];
    if (!level.handler) return false;
    if (event != kNewPosition) mp(3, "CheckForCounterEv: %d, %s\n", event, level.name.c_str());
    return level.handler(event, level) != 0;
  };
  if (taken(0)) return;
  for (int number = counters.top; number > 0; --number)  // a handler may pop levels
    if (taken(std::min(number, counters.top))) return;
}

void pop_top() { pop_counter(top_level().handler); }

}  // namespace

int fpxvaltalk_valuemask(int mode) {
  const auto ask = [](std::initializer_list<ControllerCode> requests) {
    const LeaveLinkErrors for_the_program;
    for (const ControllerCode request : requests)
      if (const int error = fpxvaltalk(request)) return error;
    return 0;
  };
  if (mode == kMeasuringOn) return ask({CCENABLEDONE, CCONMEAS});
  if (mode == kMeasuringOff) return ask({CCOFFMEAS, CCENABLEDONE, CCONPRINT});
  return 0;
}

int push_counter(CounterHandler handler, int value, int mode, std::string_view name) {
  mp(3, "push_counter: [%d] %s\n", counters.top, std::string(name).c_str());
  // Before the controller hears of it: the top level's mode must stay as it is.
  if (counters.top + 1 >= kCounterLevels) return kErrTooManyScreens;
  if (const int error = fpxvaltalk_valuemask(mode)) return error;
  return index_counter(++counters.top, handler, value, mode, name);
}

int index_counter(int number, CounterHandler handler, int value, int mode, std::string_view name) {
  if (number < 0 || number >= kCounterLevels) return kErrTooManyScreens;
  CounterLevel& level = counters.levels[number];
  if (!level.handler) {
    level.name = name.substr(0, kNameLength);
    level.handler = handler;
    level.value = value;
    level.mode = mode;
  }
  draw_all_again(level);
  mp(3, "index_counter: [%d] %s\n", number, level.name.c_str());
  return 0;
}

int set_counter(CounterHandler handler, int value, int mode, std::string_view name) {
  if (top_level().handler != handler) return push_counter(handler, value, mode, name);
  top_level().mode = mode;
  return fpxvaltalk_valuemask(mode);
}

int pop_counter(CounterHandler handler) {
  if (top_level().handler != handler) return 0;
  mp(3, "pop_counter: %s\n", top_level().name.c_str());
  if (counters.top == 0) return kErrBaseScreen;
  top_level() = {};
  --counters.top;
  const int error = fpxvaltalk_valuemask(top_level().mode);
  if (error == 0) draw_all_again(top_level());
  return error;
}

void expose_counter(CounterHandler handler) {
  mp(3, "expose_counter: idx=%d\n", counters.top);
  while (counters.top > 0 && top_level().handler != handler) pop_top();
  drop_done();
}

void clear_counter(int level) {
  mp(3, "clear_counter: i=%d, idx=%d\n", level, counters.top);
  while (counters.top > std::max(level, 0)) pop_top();
  drop_done();
}

const CounterLevel& top_counter() { return top_level(); }
int counter_level() { return counters.top; }
bool IsCountOn() { return counters.top > 0; }
int dcc_manual() { return fpxvaltalk_valuemask(top_level().mode); }
double* new_counter() { return counters.latest; }

void counter_doneresp() {
  mp(3, "counter_doneresp\n");
  counters.done_pending = true;
  counters.by_escape = false;
}
void escape_doneresp() {
  if (!counters.done_pending)
    counters.done_pending = counters.discard_done = counters.by_escape = true;
}
bool done_is_escape_key() { return counters.by_escape; }
void discard_doneresp(bool on) { counters.discard_done = on; }
void set_machine_moves(bool on) { counters.machine_moves = on; }

int CheckForNEWCOUNTEv() {
  give_way_to_popup();
  if (HW.iFatal) return HW.iFatal;
  if (top_level().mode == kCountersOff) return 0;
  const int event = read_event(false);
  if (event == kNewPosition) offer(event);
  return event;
}

int CheckForCounterEv() {
  give_way_to_popup();
  const bool moves = top_level().mode != kCountersOff && counters.machine_moves;
  int event = kDoneButton;
  if (moves || !counters.done_pending) {
    if (HW.iFatal) return HW.iFatal;
    if (top_level().mode == kCountersOff) return 0;
    event = read_event(screens_take_errors());
    if (event < 0) event = servo_error(event);
    if (event == kDoneButton && !counters.done_pending) counters.by_escape = false;
    if (event == kNewHit) question_is_known();
    if (is_jog_key(event) && (jog_key_is_too_early() || close_windows_above())) return event;
  } else {
    counters.done_pending = false;
  }
  if (event) offer(event);
  return event;
}

void DumpCounterEv() {
  // A hit that is dropped here would stay in the hit buffer without being counted.
  if (counters.machine_moves || HW.iFatal || top_level().mode == kMeasuringOn) return;
  double dropped[9];
  for (int event = kNewHit; event > 0 && event != kNewPosition;) event = look_at_counter(dropped);
  drop_done();
}

int CT_hook(int32_t command, int result, int32_t& subscription) {
  switch (command) {
    case QT_STARTUP:
      subscription = QT_FIN | QT_NEW | QT_DEL | QT_ENDSESSION;
      counters = {};
      break;
    case QT_NEW:
      if (top_frame()) top_frame()->ct = counters.top;
      break;
    case QT_DEL:
      if (top_frame()) clear_counter(top_frame()->ct);
      break;
    default:
      clear_counter(0);
  }
  return result;
}

}  // namespace qt7
