// Reading and writing within one section of the current program.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/store/program/program_set.h"

namespace qt7 {

inline constexpr uint32_t kTraceHeads = 0x1000000;

bool in_library(const FileData& program);  // whose sections can only be read
// Offset behind the section's last byte; a library's next section begins there.
int64_t section_end(const FileData& program, int section);
// Bytes read from a place in the section, -1 on a failure.
int64_t read_section(const FileData& program, int section, int64_t position, void* bytes,
                     std::size_t count);
bool write_section(FileData& program, int section, int64_t position, const void* bytes,
                   std::size_t count);

}  // namespace qt7
