// The append buffer: commands that a handler generates beside the one that is learned. They wait in
// a scratch file, as program text, until the learn side inserts them behind it.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int OpenAppendBuffer(std::string_view name);  // empty, instead of an open one
[[nodiscard]] int WriteAppendBuffer(std::string_view caller, const Co& co);  // 0 when none is open
int CloseAppendBuffer();  // after a scan error the commands in it are dropped
int DeleteAppendBuffer();

// The next command with its line and command number. 1, or 0 when there are no more and the buffer
// is gone. Lines that can't be read are logged and passed over.
int GetAdditionalCo(Co& co, std::string& line, int& command_number);

// One command that another took the place of.
void InitReplacedCo();
void SaveReplacedCo(const Co& co);
int GetReplacedCo(Co& co, std::string& line);  // 1 once, else 0

}  // namespace qt7
