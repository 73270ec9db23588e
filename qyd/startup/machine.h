// What the operator asks of the machine, whichever controller it has.
#pragma once

namespace qt7::qyd {

// Fills SERVO. While the measuring program has the controller's line, an on-line machine counts
// as without power.
void MachineState();
void ask_whether_homed();   // ends an idle measuring program, which has the controller's line
void check_power();         // and says when there is none
void initialise_machine();  // ends the measuring program, sends the parameters and homes

void ShowNoPower(int text);
void ShowOffline();

}  // namespace qt7::qyd
