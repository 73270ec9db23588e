// The value entries behind the reserved variables; only their own sources include this.
#pragma once
#include <array>
#include <string>

#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {

struct ReservedEntry {
  int16_t extension = 0;
  ReservedType type = kHeldInteger;
  double number = 0;    // kHeldDouble
  int32_t integer = 0;  // kHeldInteger, kHeldTime
  const void* state = nullptr;
  std::string (*text)() = nullptr;
  int32_t (*computed)() = nullptr;  // kIntegerPointer without a state
};

ReservedEntry* reserved_entry(int group, int index);  // null for an unknown one

}  // namespace qt7
