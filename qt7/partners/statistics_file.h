// The exchange file that collects one part's results for the statistics package.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

// Its records, 64 bytes each.
struct NewPartData {
  int32_t type = 0;
  FixedText<16> part;
  uint8_t flag = 1;
  uint8_t unused[43] = {};
};
struct HeaderLineData {
  int32_t type = 1;
  FixedText<59> line;
  uint8_t unused = 0;
};
struct AxisData {
  int32_t type = 2;
  FixedText<25> feature;
  uint8_t inch = 0;
  char axis = 0;
  uint8_t unused = 0;
  double values[4] = {};  // measured, nominal, upper and lower tolerance
};
inline constexpr std::size_t kSDataSize = 64;
static_assert(sizeof(NewPartData) == kSDataSize && sizeof(HeaderLineData) == kSDataSize &&
              sizeof(AxisData) == kSDataSize && offsetof(AxisData, values) == 32);

// An enabled file that isn't written takes records and drops them.
[[nodiscard]] int OpenSFile(const NewPartData& part);
void enable_without_writing();
int SFileEnabled();  // 0 or kErrStatisticsNotOpen
const int16_t* SStatePtr();

// After kErrWrite the file is gone.
[[nodiscard]] int write_statistics(const void* record);
[[nodiscard]] int write_value(const AxisData& value);
bool lacks_values();                    // the file that is written
int64_t values_written();               // in all files
void values_come_again(int64_t since);  // see Statistics

// written: the path of a file that was kept; else empty.
[[nodiscard]] int CloseSFile(bool remove, std::string& written);
void drop_statistics_file();

}  // namespace qt7
