// The parameters of every entity type, as one table that drives reading, writing and copying.
#pragma once
#include <functional>
#include <string_view>

#include "iges/library/entity.h"

namespace qt7::iges {

// A layout is a row of items with blanks between them:
//
//   I D N R F C T U   one parameter: see Slot
//   P2 P3 V           two R, three R, three F
//   X                 a value of the data type t
//   A                 one row of the entity's attributes
//   (item item ...)   a group
//   I:k               names the integer for later counts; f is the entity's form
//   item[count]       repeats it. Counts have numbers, names, + * ( ), and = which gives 0 or 1
enum class Slot : char {
  kInteger = 'I',
  kPointer = 'D',
  kNegatedPointer = 'N',  // a plain number unless it is negative
  kCoordinate = 'R',
  kCoefficient = 'F',
  kPlacingCoefficient = 'C',  // written as a coefficient, counts as a coordinate
  kText = 'T',
  kSelfTyped = 'U',
};

bool is_known_type(int32_t type);
// Empty for the types whose parameters aren't interpreted, and for unknown ones.
std::string_view layout_of(int32_t type, int32_t form);

// Calls visit for each parameter of the entity in the order of the file, and takes the counts from
// entity.params afterwards, so that a reader may append as it goes. False when visit says so, when
// a count is negative, and before more than `most` parameters would be visited.
using SlotVisitor = std::function<bool(Slot slot, std::size_t index)>;
[[nodiscard]] bool walk_layout(const IgesEntity& entity, std::size_t most,
                               const SlotVisitor& visit);

}  // namespace qt7::iges
