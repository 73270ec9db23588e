// The type words of stored programs: the kind of program, how it is stored, its kind of file.
#pragma once
#include "qt7/store/program/program_set.h"

namespace qt7 {

constexpr int32_t program_type(ProgramKind kind, int32_t storage, int file_kind) {
  return kind << 16 | storage | file_kind;
}
constexpr int file_kind_of(int32_t type) { return type & 0xff; }

inline constexpr int32_t kPartProgramType = program_type(kPartProgram, kFourFiles, 0);
inline constexpr int32_t kSubroutineType = program_type(kSubroutine, kFourFiles, 10);
inline constexpr int32_t kLibraryType = program_type(kSubroutine, kInLibrary, 0);
inline constexpr int32_t kLibrarySubroutineType = program_type(kSubroutine, kInLibrary, 10);
inline constexpr int32_t kScanType = program_type(kScanProgram, kFourFiles, 18);
inline constexpr int32_t kToolChangeType = program_type(kToolChangeProgram, kFourFiles, 4);
inline constexpr int32_t kAlignmentType = program_type(kAlignmentProgram, kFourFiles, 27);

}  // namespace qt7
