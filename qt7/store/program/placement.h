// Which commands may stand in which kind of program, and what an operator is told about it.
#pragma once
#include <cstdint>
#include <string>

namespace qt7 {

// Makes the message of a code name COMMAND/OPTION, after (97) or before (98) its own text, and
// gives the code back.
int SOSErrorCmdRTL(int command_number, int32_t option_code, int code, int order);

// 0, or why a command can't stand in the program of the current level.
int CanWeExecCmdRTL(int32_t code);
// 0, or why an end command doesn't fit the program of the current level.
int CanWeEndSubRTL(int32_t code);

// The question before a subroutine or an alignment program is given up.
std::string AbortSubText();

int missing_end_error();  // kErrNoEnd, naming the command that ends the current level's program

}  // namespace qt7
