// What a console tool needs to work on part programs without the measuring program: start and end,
// and the way between a program's text, its stored form and a library.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

extern bool ldebug;      // trace lines on standard output
extern int RTLorLIB;     // texts are compiled into 1 temporary libraries, 0 sets of four files
extern int TotalSubs;    // programs made ready since ResetLibGT
extern int32_t QT7LANG;  // 0 English

[[nodiscard]] int InitToolGen(std::string_view tool);  // the tool's name in upper case
void CloseToolGen();
// Begins a job. Until CloseToolGen other tools that have one wait.
[[nodiscard]] int ResetLibGT();

// Directories end in '/'. type is the type word of a program in four files.
// Compiles the program when its text is newer than its library.
int ProcessFileGT(std::string_view directory, std::string_view out_directory, std::string_view name,
                  int32_t type);
int UseAsciiFileGT(std::string_view name, std::string_view text_path, std::string& library_path,
                   std::string_view out_directory, int32_t type);
int MakeAsciiGT(std::string_view directory, std::string_view out_directory, std::string_view name,
                int32_t type);

// The directory of a part's scan programs. The part becomes the current one.
int scan_directory(std::string_view part, std::string& directory);
int OpenScanFileGT(std::string_view part, std::string_view scan_program, int level);
int CloseScanFileGT(int flags, int level);  // 4: the text is written anew first

struct ListedLibrary {
  bool temporary;  // compiled for this job, removed at its end
  std::string path;
};
std::vector<ListedLibrary> listed_libraries();

// For main: only the low byte of an exit code arrives, and -256 would read as success.
int exit_status(int code);

}  // namespace qt7
