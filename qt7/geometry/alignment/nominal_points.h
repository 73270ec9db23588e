// The nominal data of a 3-2-1 alignment and its text file: which features level the part, turn it
// and give its origin, and where the drawing has them.
#pragma once
#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

enum NominalItem {
  kVersionItem,
  kUnitItem,
  kToleranceItem,
  kPassesItem,
  kAxisItem,  // of the level group; those of the other groups follow
  kNominalItems = kAxisItem + 3
};
enum NominalGroup { kLevelGroup, kAxisGroup, kOriginGroup, kNominalGroups };
enum NominalField { kNameField, kPositionField, kDirectionField = 4, kNominalFields = 7 };

struct Nom321Feat {
  std::array<std::string, kNominalFields> fields;  // name, X Y Z, I J K; empty for "?"

  // What a run adds.
  int64_t command = -1;                // position of the command that measures it
  Vec3 nominal, nominal_direction;     // part coordinates, millimetres
  Vec3 variation;                      // shifts it to the level of its group's first feature
  Vec3 actual, actual_direction;       // machine coordinates
  Vec3 in_part;                        // the actual position
  double deviation = 0, previous = 0;  // along its group's axis
  bool in_tolerance = false;
};

struct Nom321 {
  Nom321();  // with the least number of features, all empty

  std::array<std::string, kNominalItems> items;
  std::array<std::vector<Nom321Feat>, kNominalGroups> groups;

  bool inch() const;
  int axis(int group) const;  // 0 X, 1 Y, 2 Z; of checked data

  // What a run adds.
  double tolerance_mm = 0;
  int most_passes = 0;
};

// Where a field stands.
constexpr int32_t nominal_address(int group, int field, int index) {
  return group | field << 8 | index << 16;
}

// Texts of at most 24 characters (-89) that don't begin with '!' (-1). A feature is added when its
// index is new. Faults that need words give -357.
[[nodiscard]] int LocSPut321Data(Nom321& data, int item, std::string_view text);
[[nodiscard]] int LocSGet321Data(const Nom321& data, int item, std::string& text);
[[nodiscard]] int LocSPut321Feat(Nom321& data, int32_t address, std::string_view text);
[[nodiscard]] int LocSGet321Feat(const Nom321& data, int32_t address, std::string& text);
[[nodiscard]] int LocCheckNom321(Nom321& data);  // also puts the items into their usual form
// After an error data is as before, and explained_error names the line.
[[nodiscard]] int LocReadNom321(std::string_view path, Nom321& data);
[[nodiscard]] int LocWriteNom321(std::string_view path, Nom321& data);  // checks first

// -357 with the text of a code and what it is about.
int nominal_fault(int code, std::string_view about);
int missing_column(int group, int index, int field);
int reversed_axis(const Nom321& data, int group);

extern std::unique_ptr<Nom321> NomFile321;  // of the alignment that runs; null without one
inline void FreeNom321() { NomFile321.reset(); }

}  // namespace qt7
