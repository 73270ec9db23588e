// The files that come with a horizontal-arm machine. A missing or damaged one gives nothing.
#pragma once
#include <array>
#include <cstddef>
#include <optional>

#include "comp/arm_model.h"

namespace qt7::comp {

// Where an axis's record has its values, in bytes.
struct RecordLayout {
  std::size_t size, tables, constant, step;
  bool exact_file_size;
};
std::optional<std::array<ArmAxis, 3>> read_axes(const char* path, const RecordLayout& layout);

struct TableShape {
  std::size_t count;  // at most
  double step;
};
using BendingShapes = std::array<TableShape, 3>;
inline constexpr BendingShapes kUsualShapes = {{{26, 100}, {144, 25}, {26, 100}}};
std::optional<BendingShapes> read_bending_shapes();  // the usual ones without their file

std::optional<StepTable> read_step_table(const char* path, const TableShape& shape);

bool trace_wanted();

}  // namespace qt7::comp
