// The modes of the measuring program: idle, executing, learning, appending. Requests of the
// operator shell enter them; the mode's screen starts on a later turn of the main loop.
#pragma once
#include <string_view>

namespace qt7 {

int qt7_idle(bool first_time);
void qt7_execute();
void qt7_learn();
void qt7_append();
void qt7_terminate();
void qt7_kill();

// The program's own pause key, and the pause popup.
void TogglePauseScreen();
void DisplayPauseScreen(std::string_view text);
void DisplayPauseScreenCmds(char letter);  // 'O' goes on, others abort
void ClearPauseScreen();
bool IsPauseOn();

}  // namespace qt7
