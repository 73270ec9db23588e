// armdefl32_2.so and its older build armdefl32.so correct a point of a horizontal-arm machine for
// the bending of the arm and the errors of each axis. Their files lie in the current directory.
// After a failure the data that were loaded before stay in use.
#pragma once

extern "C" {

int InitCompens(const char* file, int arm);  // comes first: 2, or -1

// 0 with the bending tables (-2 without them), 1 plain, 2 with the long axis's table (-5 without
// it); -3 another mode, else 1.
int SetCompensMode(int mode);

// type: 0 machine to true, 1 true to machine, 2 no change. Without the bending: 10 machine to true
// and a quarter turn about Z, 11 and 12 true to machine.
void COMPENSA(int type, const double* extension, double* point);

int DoneCompens();
}
