// Messages about a command of the part program, with its line.
#pragma once
#include <string_view>

namespace qt7 {

struct Co;

void MsgePCD(std::string_view help, const Co&, std::string_view title, int code);
void MsgeWarningPCD(std::string_view help, const Co&, int code);
int show_error(int code);  // gives the code back
int MsgeError(int code);   // shows the pending error and gives the code back

}  // namespace qt7
