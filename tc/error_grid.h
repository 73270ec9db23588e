// The machine's geometric errors, measured on a grid: their file's layout, and their values at a
// position. Needs nothing else of the system, so that the compensation library can share it.
#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace qt7 {

// Bits of a machine type. From kExplicitCounts on, a table states its numbers of samples.
enum MachineType : int {
  kBridge = 1,
  kHorizontal = 2,
  kRotary = 4,
  kMicroKwq = 8,
  kBridgeport = 16,
  kExplicitCounts = 128,
};

// Displacements (d) and angles in radians (a): first the axis that moves, then the direction of the
// error; "_x" and "_y" are rates of change with that axis; r is the rotary table.
struct ErrorFunctions {
  double dxx, dxy, dxz, axx, axy, axz;
  double dyy, dyx, dyz, ayy, ayx, ayz;
  double dzz, dzx, dzy, azz, azx, azy;
  double dyx_x, dyy_x, dyz_x, ayx_x, ayy_x;
  double dzx_y, dzy_y, dzz_y, azx_y, azy_y;
  double dxx_y, dxy_y, dxz_y, axx_y, axy_y, axz_y;
  double drx, dry, drz, arx, ary, arz;
};

struct TableHead {
  int16_t type = 0;
  int16_t samples = 0;  // along each linear axis
  int16_t rotary_samples = 0;
  int16_t unused1 = 0;
  double start[4] = {};  // X, Y, Z, rotary table (radians)
  double step[4] = {};
  int32_t number = 0;
  int32_t unused2 = 0;
  double offset[3] = {};
};
static_assert(sizeof(TableHead) == 104);

// Whether a table of this type has errors along X that also change with Y.
bool has_extra_x(int type);

struct TableFile {
  TableHead head;
  std::vector<double> columns;
};
std::vector<double> doubles_in(std::string_view bytes);  // of a binary file
// False when the values are too few, one is no finite number, or a step can't be divided by.
[[nodiscard]] bool read_table(std::span<const double> values, TableFile& table,
                              bool (*with_extra_x)(int type) = has_extra_x);

// Looks into a table that somebody else keeps.
class ErrorGrid {
 public:
  ErrorGrid() = default;
  ErrorGrid(const TableHead* head, const double* columns) : head_(head), columns_(columns) {}

  bool loaded() const { return head_ != nullptr; }
  int type() const { return head_ ? head_->type : 0; }
  void compoffset(double offset[3]) const;
  // All functions 0 without a table. position: X, Y, Z, rotary angle in radians.
  ErrorFunctions at(const double position[4]) const;

 protected:
  const TableHead* head_ = nullptr;
  const double* columns_ = nullptr;
};

}  // namespace qt7
