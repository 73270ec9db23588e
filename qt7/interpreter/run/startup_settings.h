// A new program begins with the start-up file, and a new part with the configured settings, both
// brought in as commands.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

int ProcessStartupFile(int flags);
// Replaces the escapes of a start-up line; false when nothing remains.
bool DecodeStartup(std::string_view line, std::string& text);
void AppendString(std::string& text, std::string_view addition, bool centred);

// The command that a setting's present value amounts to; false for an unknown code.
bool GetCurrentSettings(Co& co, int code);
void InitNewCo(Co& co, int command_number, int32_t option_code, int argument_count);
void INITPNEWDOU(Co& co, int slot, double value);

// Runs the configuration as commands.
int UseSysconfed();

}  // namespace qt7
