// Values that records of special kinds keep at fixed places of a feature record.
#pragma once
#include <cstring>

#include "qt7/store/records.h"

namespace qt7 {

template <typename T>
T field_at(const FeatureRec& feature, std::size_t offset) {
  T value;
  std::memcpy(&value, reinterpret_cast<const char*>(&feature) + offset, sizeof value);
  return value;
}

template <typename T>
void set_field_at(FeatureRec& feature, std::size_t offset, T value) {
  std::memcpy(reinterpret_cast<char*>(&feature) + offset, &value, sizeof value);
}

// Kind words above those of CAD items.
enum SpecialRecord : int32_t {
  kScanLineRecord = 0x1000000,
  kScanProfileRecord = 0x2000000,
  kPlotCursorRecord = 0x3000000,
  kStatFeedbackRecord = 0x4000000,
  kLoopRecord = 0x5000000,
  kScanLineRecord2 = 0x6000000,
  kScanProfileRecord2 = 0x7000000,
  kCadPickRecord = 0x8000000,
  kStatValuesRecord = 0x9000000,
  kStatExceptionRecord = 0xa000000,
  kNumericSortResult = 0xb000000,
  kNumericSortArray = 0xc000000,
  kTextSortResult = 0xd000000,
  kTextSortArray = 0xe000000,
  kParseRecord = 0xf000000
};

}  // namespace qt7
