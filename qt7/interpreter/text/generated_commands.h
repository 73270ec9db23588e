// Command records that the system writes itself: points of a scan, moves, calls.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// An empty command with its words and code; all arguments are to be filled in.
void InitQT7Co(Co& co, int command_number, int32_t code, int argument_count);

// Arguments that the interpreter would read back as these values.
void set_number_argument(Co& co, int slot, double value);
void set_switch_argument(Co& co, int slot, int first_word, int choice);

// A machine position in slots slot to slot + 2, as the operator would type it, and its direction in
// the next three. A move (36201) has no direction.
void FillxyzijkQT7Co(Co& co, int slot, const double position[3], const double direction[3]);

}  // namespace qt7
