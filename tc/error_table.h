// The machine's geometric errors, measured on a grid: read from a file into a shared segment, and
// interpolated at a position.
#pragma once
#include <cstddef>
#include <cstdint>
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

class ErrorTable {
 public:
  static constexpr std::string_view kFile = "/u/qt7/sys_data/files/comp.bin";

  ErrorTable() = default;
  ~ErrorTable() { remove(); }
  ErrorTable(const ErrorTable&) = delete;
  ErrorTable& operator=(const ErrorTable&) = delete;

  // 0 loaded; 1 no file or a damaged one; below 0 no segment.
  int loadcomp();
  // Reads a changed file; -2 when its type or numbers of samples differ, which changes nothing.
  int reloadcomp();
  void remove();  // with the shared segment

  bool loaded() const { return head_ != nullptr; }
  int type() const { return head_ ? head_->type : 0; }
  void compoffset(double offset[3]) const;
  // All functions 0 without a table. position: X, Y, Z, rotary angle in radians.
  ErrorFunctions at(const double position[4]) const;

 private:
  TableHead* head_ = nullptr;  // the columns follow it in the segment
  int segment_ = -1;
};

}  // namespace qt7
