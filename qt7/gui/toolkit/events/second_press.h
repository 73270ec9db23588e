// A press answers only what its hand has seen. The second half of a double click, a key that
// bounces or is held, and a line that is still being typed were meant for what was there before the
// question.
#pragma once
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// By the press that is being served. Stopping the machine is no answer to what was typed.
void question_answered(bool takes_typing = true);
void question_came_up();   // and is drawn. Whatever is pressed before it can be read doesn't count
void question_is_known();  // the machine was touched for it

// Letters, and presses that came too early, since then or since they were forgotten.
bool is_typed_ahead();
void forget_typing();

bool somebody_types();  // in this program, or is about to: a field was clicked

// Sees every event before the widgets do. True: it is dropped.
bool is_second_press(const XEvent&);
// Whoever holds the jog box stands at the machine, and has to look up first.
bool jog_key_is_too_early();

}  // namespace qt7
