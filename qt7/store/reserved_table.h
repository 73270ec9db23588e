// The value entries behind the reserved variables; only their own sources include this.
#pragma once
#include <array>
#include <string>

#include "qt7/store/reserved_vars.h"

namespace qt7 {

struct ReservedEntry {
  int16_t extension = 0;
  ReservedType type = kHeldInteger;
  double number = 0;    // kHeldDouble
  int32_t integer = 0;  // kHeldInteger, kHeldTime
  const void* state = nullptr;
  std::string (*text)() = nullptr;
};

// How many entries each group has, in group order.
inline constexpr std::array<int16_t, kReservedGroups> kGroupSizes = {
    6, 9, 40, 5, 18, 18, 18, 18, 18, 21, 8, 5, 8, 3, 7, 9, 9, 6, 1, 34};

ReservedEntry* reserved_entry(int group, int index);  // null for an unknown one

}  // namespace qt7
