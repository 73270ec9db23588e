// The columns of an IGES file's records.
#pragma once
#include <cstddef>

namespace qt7::iges {

inline constexpr std::size_t kRecordColumns = 80;
inline constexpr std::size_t kDataColumns = 72;       // then the section's letter and the number
inline constexpr std::size_t kParameterColumns = 64;  // then the pointer back to the entry
inline constexpr std::size_t kFieldColumns = 8;       // of the directory and terminate records
inline constexpr std::size_t kNumberColumns = 7;

}  // namespace qt7::iges
