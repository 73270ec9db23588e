// Errors of the machine controller, as the program meets them while it polls the counters.
#pragma once

namespace qt7 {

int servo_error(int code);       // records it; gives the code back
void servo_dsp_error(int code);  // shows it, then takes back control of the machine
void servo_error_cmds(int code);

// While the link process asks for a touch by hand, no screen holds pointer and keyboard.
void give_way_to_popup();
// The same for a screen that stays: no wait ends.
void show_servo_error(int code);

}  // namespace qt7
