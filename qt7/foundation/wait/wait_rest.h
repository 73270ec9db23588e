// The pauses of a wait in which nothing happens.
#pragma once

namespace qt7 {

void end_rests_by(int descriptor);  // input there, the display's, ends a pause at once

// Short at first, since most answers come at once. Then a wait costs next to nothing.
void rest_after(int quiet_turns);

}  // namespace qt7
