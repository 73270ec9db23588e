#include "qt7/gui/frame/servo_errors.h"

#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/running_program.h"

namespace qt7 {
namespace {

constexpr int kHeadingText = 4319, kAttempts = 3;

void tell_operator(int code) {
  msge_ok("SERVO", ">> " + GetSID(kHeadingText) + " <<\n" + GetError(code) + "\n");
}

int enable_machine() {
  int result = 0;
  try_link_again();
  for (int i = 0; i < kAttempts && result == 0; ++i) result = fpxvaltalk(CCDCC_ENABLE);
  dcc_manual();
  messclear();
  return result;
}

}  // namespace

int servo_error(int code) {
  mp(3, "%s: %d\n", "servo_error", code);
  if (code == kErrServoFatal) HW.iFatal.set(code);
  TestFatal(code);
  if (the_running_program().ProgramRuns()) WaitSet("servo_error", code, false);
  return code;
}

void give_way_to_popup() {
  static bool has_let_go = false;
  const bool open = cv()->popup_open;
  if (std::exchange(has_let_go, open) == open) return;
  open ? widget_ungrab_top("give_way_to_popup") : widget_grab_top("give_way_to_popup");
}

void servo_dsp_error(int code) {
  tell_operator(code);
  servo_error_cmds(code);
}

void servo_error_cmds(int) { WaitSet("servo_error_cmds", enable_machine(), false); }

void show_servo_error(int code) {
  tell_operator(code);
  (void)enable_machine();  // an error that lasts comes again
}

}  // namespace qt7
