// The stored form of part programs: the files of the seven nested program levels, and positions in
// them. What a program consists of stands in four sections, each in a file of its own or, for a
// program of a library, all in the library's file.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

enum Section { kCommandSection, kTextSection, kLabelSection, kBlockSection, kSections };

// The type word of a program: its kind in bits 16-23, how it is stored, and the file kind of its
// directory in the low byte.
enum ProgramKind {
  kPartProgram = 1,
  kSubroutine = 2,
  kScanProgram = 3,
  kToolChangeProgram = 4,
  kAlignmentProgram = 5
};
inline constexpr int32_t kFourFiles = 0x100;
inline constexpr int32_t kInLibrary = 0x200;
inline constexpr int32_t kReadOnlyLibrary = 0x8000;
constexpr int program_kind(int32_t type) { return type >> 16 & 0xff; }

struct FileHeadRTL {
  int32_t record_version = 0;
  int32_t software_version = 0;  // times 1000
  int32_t type = 0;
  int32_t programs = 0;
  int32_t time = 0;
};
static_assert(sizeof(FileHeadRTL) == 20);

struct LookUp {
  FixedText<16> name;
  int64_t start[kSections] = {};  // absolute offsets in the file that holds the section
};
static_assert(sizeof(LookUp) == 48 && offsetof(LookUp, start) == 16);

inline constexpr int64_t kFirstCommand = sizeof(FileHeadRTL) + sizeof(LookUp);

class ProgramFile;
struct LabelIndex;

struct FileData {  // one program level
  FileHeadRTL head;
  std::shared_ptr<ProgramFile> file[kSections];  // null when closed; a library's file four times
  int64_t start[kSections] = {};
  int64_t position[kSections] = {};  // of the next read or write, from the section's start
  std::shared_ptr<LabelIndex> labels;
  std::set<std::string> later_labels;  // of a text that will be joined to the program
  std::string program_name;
  std::string base_path;     // without ".R" and so on; also the path of the program's text
  int run_mode = 0;          // RunMode
  bool has_no_text = false;  // a program without text to make its files from: they are kept
  int argument_count = 0;
  std::array<std::string, 19> arguments;
  int64_t calling_position = 0;
};

inline constexpr int kProgramLevels = 7;
extern int SubLevel;  // the level that everything below works on
FileData& program_level(int level);
FileData& current_program();

extern int32_t XdvPassthru;  // request word of the last accepted pass-through request
inline int32_t XdvRun = 0;   // its process-part bits; 0x800: errors may be recovered from

void InitRTL();  // clears all levels, the libraries and the search order
void SetFileHeadRTL(FileHeadRTL& head, int32_t type);
void SetPathNamesRTL(int level);
int MakeSupportFilesRTL(std::string_view name, int file_kind, int level, std::string& path);
// The directory ends in '/'. mode "w+" makes the set, "r+" opens it.
[[nodiscard]] int MakeStdAloneRTL(int level, int32_t type, std::string_view directory,
                                  std::string_view name, std::string_view program_name,
                                  const char* mode, LookUp& lookup);

[[nodiscard]] int OpenAllRTL(const char* mode);  // "r+", or "w+" for a new set
int FlushAllRTL(int skipped_section = -1);
int SeekEndAllRTL();
enum CloseFlag : int {
  kLeaveLevel = 1,     // the caller goes down a level
  kRemoveLearned = 2,  // a learned program's files are removed
  kKeepFiles = 8,      // those of scan and alignment programs too
};
[[nodiscard]] int CloseAllRTL(int flags = 0);
// For callers that have only read the program, or report an error of their own.
void close_program_files(int flags = 0);
int DeleteAllRTL();

// Positions count from the start of the section.
[[nodiscard]] int GetPosRTL(int section, bool to_end, int64_t& position);
[[nodiscard]] int SetPosRTL(int section, int64_t position);
[[nodiscard]] int GetAllPosRTL(std::span<int64_t, kSections> positions);
[[nodiscard]] int SetAllPosRTL(std::span<const int64_t, kSections> positions);

// 0-3 the path of that file, -1 the base path, -2 the program's name; else empty.
std::string GetNameRTL(int which);
int32_t SubOrSimilar(bool subroutines_too);  // kind * 0x10000, or 0
bool CanWeEditRTL();
bool UpdateSubInLEARN();  // whether learned commands go into the current level's files
bool IsScanProf(int32_t code);
bool IsQualifyTip(int32_t code);

// Makes the message of a code name the kind of program, after (97) or before (98) its own text.
int SOSErrorTextRTL(int32_t type, int code, int order);

// The program's running line count.
int TotalLines(bool add_one);
int ResetTotalLines(int value);  // -1 takes one off

// The chosen fields, on standard output: 1 type, 2 programs, 4 record version, 8 software version,
// 16 date.
void DumpFileFormat(const FileHeadRTL& head, std::string_view title, int fields);
void DumpLookUps(std::span<const LookUp> table);

}  // namespace qt7
