// The names of the reserved variables, GROUP.EXT. They are loaded and freed with the databases.
#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

inline constexpr int kReservedGroups = 20, kReservedExtensions = 134;
inline constexpr std::size_t kGroupNameSize = 25, kExtensionNameSize = 10;

// How many entries each group has, in group order.
inline constexpr std::array<int16_t, kReservedGroups> kGroupSizes = {
    6, 9, 40, 5, 18, 18, 18, 18, 18, 21, 8, 5, 8, 3, 7, 9, 9, 6, 1, 34};

struct RsvName {
  FixedText<25> name;
  int16_t id = 0;
  int16_t start = 0;
  int16_t count = 0;  // -1: a user constant
};

struct ReservedNames {
  std::vector<RsvName> groups;  // sorted by name
  std::array<FixedText<kExtensionNameSize>, kReservedExtensions> extensions;
};
const ReservedNames& reserved_names();

int InitRsvData();  // 0 or an error
void FreeRsvData();

}  // namespace qt7
