#include "qyd/windows/actions.h"

#include <csignal>

#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7::qyd {
namespace {

Action requested;
volatile std::sig_atomic_t ending = 0;

}  // namespace

void request(Action action) {
  if (!requested) requested = std::move(action);
}

void on_action(Widget button, Action action) {
  on_press(button, [action] { request(action); });
}

bool is_busy() { return static_cast<bool>(requested); }

bool run_requested_action() {
  if (!requested) return false;
  requested();
  requested = nullptr;
  return true;
}

void request_end() { ending = 1; }

bool end_requested() { return ending; }

}  // namespace qt7::qyd
