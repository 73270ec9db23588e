// Calling subroutines, scan, tool-change and alignment programs: finds them, compiles those that
// are kept as text, and opens them at the next program level.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/store/program/libraries.h"
#include "qt7/store/records.h"

namespace qt7 {

void SetTypeRTL(const Co& call);  // which kind of program the calls below mean
int32_t called_type();            // its type word
void reset_program_calls();
int32_t inch_outside(int level);  // cv()->inch when this level's program was called

// 0, an error, or in learn mode a warning when there is no such program.
int GetSubRTL(Co& call);
int ExecSubRTL();
// Visits the commands of the subroutine that a call of this name would run; each can be written as
// text meanwhile. within: the library that it must be in. False when there is none, or it can't be
// read.
bool read_subroutine(std::string_view name, const std::function<void(const Co&)>& visit,
                     const Library* within = nullptr);
// Opens a fresh set for the program that the record starts; run_mode is a RunMode.
int LearnSubRTL(Co& start, int run_mode);

int CheckSubStartErrsRTL(std::string_view name, int16_t& name_status, int64_t& position);
int CheckLocalLibRTL(std::string_view name, int32_t type, bool check, std::string& path);
int MakeLocalLibRTL(std::string_view name, int32_t type, Library& library);
void SaveSubInfoRTL(int level, const Library& library, int program);
void SaveSubArgsRTL(int level, const Co& call, int64_t position);

int CreateRuntimeRTL(std::string_view name);
int DeleteRuntimeRTL();
// Packs the current level's four files into a library of one program.
[[nodiscard]] int MakeLib1RTL();

// Puts the current level's arguments in the place of "$1" and so on; "$0" is their number.
int FixSubArg(std::string& name, int room);

int RunSCANCOMPILE(std::string_view directory, std::string_view text_name, bool from_text);

}  // namespace qt7
