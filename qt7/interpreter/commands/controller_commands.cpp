#include "qt7/interpreter/commands/controller_commands.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/machine_controller.h"

namespace qt7 {
namespace {

int request(ControllerCode code) { return fpxvaltalk(code); }

// SERVO/CONTROL
int N_1500(Co& co, int) {
  const int mode = program_settings().servo_control = co.ar[0].u.i;
  if (mode == 2) return request(CCVALMANUAL);
  if (mode != 0 && mode != 1) return kErrBadRequest;
  vtalk.servomode = mode;
  return request(CCSERVOMODE);
}

// SERVO/ECHO
int N_1501(Co& co, int) {
  std::string text;
  if (const int error = GetStringArg(co, 0, text))
    return co.ar[0].ArgError = static_cast<int16_t>(error);
  ServoEcho = text;
  return without_controller() ? 0 : request(CCSERVOECHO);
}

// SERVO/FLY
int N_1502(Co& co, int) {
  const int on = co.ar[0].u.i;
  if (on != 0 && on != 1) return kErrBadRequest;
  if (without_controller() || !FlyCapable()) return 0;
  const int error = request(on ? CCENABLEFLY : CCDISABLEFLY);
  if (error == 0) program_settings().FlyMode = on;
  return error;
}

// SERVO/REINIT
int N_1510(Co&, int) { return controller().DoServoReinit(true); }

// GAUGE/AVERAGE
int N_1511(Co& co, int) {
  return controller().DoTormexCmd(format_text("AVERAGE %d", co.ar[0].u.i));
}

// GAUGE/POINTS
int N_1512(Co& co, int) { return controller().DoTormexCmd(format_text("POINTS %d", co.ar[0].u.i)); }

// GAUGE/SEND
int N_1513(Co& co, int) {
  return controller().DoTormexCmd(format_text("%s %.6lf", co.ar[0].arg.c_str(), co.ar[1].u.d));
}

}  // namespace

void register_controller_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kServoControl, N_1500}, {op::kServoEcho, N_1501},
                                         {op::kServoFly, N_1502},     {op::kServoReinit, N_1510},
                                         {op::kGaugeAverage, N_1511}, {op::kGaugePoints, N_1512},
                                         {op::kGaugeSend, N_1513}};
  add_handlers(kRows);
}

}  // namespace qt7
