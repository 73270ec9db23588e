// Pass 1: program text, line by line, to numbered commands in the stored program.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

enum PassFlag { kPassParse = 1, kPassWrite = 0x10 };

// 0: a command is complete; -2: it wants more lines; else the error. co is the command as far as it
// is known. With kPassWrite alone nothing is parsed: co itself is rewritten at its own position.
int pass1(std::string_view line, int flags, Co& co);
// Drops a command that waits for more lines.
void ResetContinuation();

int WriteCommand(bool reposition, Co& co);

void InitPass1();
void FreePass1();

// A standard feature's English name; false when the name is none of them or already English.
bool NativeToEnglishNames(std::string_view name, std::string& english);

// "/u/tmp/QT7_1" with tag and name, 21 characters at most.
std::string QT7MakeTempName(std::string_view name, std::string_view tag = {});

}  // namespace qt7
