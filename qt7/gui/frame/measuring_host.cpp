#include "qt7/gui/frame/measuring_host.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"

namespace qt7 {
namespace {

std::vector<JogKeyHandler> handlers;  // a counter level's value is its handler's place here

int place_of(JogKeyHandler handler) {
  if (std::ranges::count(handlers, handler) == 0) handlers.push_back(handler);
  return static_cast<int>(std::ranges::find(handlers, handler) - handlers.begin());
}

int popup_counter(int event, CounterLevel& level) {
  return offer_to_popup(event, handlers[level.value]);
}

bool is_on_top(JogKeyHandler handler) {
  return top_counter().handler == popup_counter && top_counter().value == place_of(handler);
}

}  // namespace

int offer_to_popup(int event, JogKeyHandler handler) {
  if (event == kPrintButton) handler(JogKey::kPrint);
  if (event == kDoneButton) handler(done_is_escape_key() ? JogKey::kEscape : JogKey::kDone);
  return event != kNewPosition;
}

void MeasuringHost::end_if_interrupted() { qt7::end_if_interrupted(); }
void MeasuringHost::drop_other_events() { DumpCounterEv(); }

void MeasuringHost::take_jog_keys(std::string_view name, JogKeyHandler handler, bool deaf) {
  push_counter(popup_counter, place_of(handler), deaf ? kCountersOff : kMeasuringOff, name);
}

void MeasuringHost::give_back_jog_keys(JogKeyHandler handler) {
  if (is_on_top(handler)) pop_counter(popup_counter);
}

void MeasuringHost::question_asked(std::string_view popup, std::string_view text) {
  journal_question(popup, text);
}

void MeasuringHost::busy_changed(bool busy) { the_plot_view().UpdatePWWait(busy); }

std::string_view MeasuringHost::main_help_topic() {
  if (p_is('K')) return "KEY";
  return p_is('P') && !MN_by_name ? the_macros().CpyPageName() : "POWER";
}

void MeasuringHost::end_with_error(std::string_view text, int code) { main_error(text, code); }
void MeasuringHost::end_after_toolkit_error() { main_exit(-1); }

void MeasuringHost::end_without_display() {
  last_request(CLEANUP);
  std::fflush(nullptr);
  std::_Exit(0);
}

}  // namespace qt7
