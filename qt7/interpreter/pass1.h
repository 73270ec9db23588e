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

// The twelve standard features, in the current language; row counts from 0.
inline constexpr int kStandardNames = 12;
const std::string& standard_name(int row);
// Whether it is one of them, in the current language or in English.
bool is_standard_name(std::string_view name);
// A standard feature's English name; false when the name is none of them or already English.
bool NativeToEnglishNames(std::string_view name, std::string& english);

// "/u/tmp/QT7_1" with tag and name, 21 characters at most.
std::string QT7MakeTempName(std::string_view name, std::string_view tag = {});

}  // namespace qt7
