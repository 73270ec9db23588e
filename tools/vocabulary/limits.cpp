#include "tools/vocabulary/limits.h"

#include <cstdio>
#include <string_view>

#include "qt7/foundation/language/argument_limits.h"

namespace qt7::vocabulary {

int limit_entry(double value) {
  for (int i = 0; i < 88; ++i)
    if (kArgumentLimits[i] == value) return i;
  return -1;
}

int feature_kinds_entry(const char* name) {
  // The table holds kind words of features, and small negative numbers for groups of kinds.
  struct Kinds {
    std::string_view name;
    double selector;
  };
  static constexpr Kinds kinds[] = {{"point", 1},
                                    {"line", 5},
                                    {"sphere", 9},
                                    {"circle", 13},
                                    {"plane", 14},
                                    {"cylinder", 15},
                                    {"directed", 4},
                                    {"any", kAnyKind},
                                    {"line-plane", kLineOrPlane},
                                    {"axis", kAxisKind},
                                    {"point-plane", kPointOrPlane},
                                    {"sphere-cone", kSphereOrCone},
                                    {"round", kRoundKind},
                                    {"line-cylinder", kLineOrCylinder},
                                    {"positioned", kPlacedKind},
                                    {"real", kNumberKind},
                                    {"value", kValueKind},
                                    {"cad", 262144},
                                    {"cad-table", 131072}};
  for (const auto& row : kinds)
    if (row.name == name) return limit_entry(row.selector);
  long entry;
  return sscanf(name, "%ld", &entry) == 1 && entry > 0 && entry < 88 ? int(entry) : -1;
}

}  // namespace qt7::vocabulary
