// Reads a VDA-FS file: lines of 72 columns and a sequence number, statements "LABEL = NAME / ...".
// Points are evaluated; all else is only handed on.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::vda {

inline constexpr std::size_t kDataColumns = 72, kSequenceColumns = 8;

// The places stand in the comments of scan programs.
inline constexpr std::string_view VDALIST[] = {
    "$$",     "BEGINSET", "CIRCLE", "CONS", "CURVE", "END",   "ENDSET", "FACE", "GROUP",
    "HEADER", "MDI",      "POINT",  "PSET", "SURF",  "TLIST", "TMAT",   "TOP"};
enum Element {
  kBeginSet = 1,
  kEnd = 5,
  kEndSet = 6,
  kHeader = 9,
  kMdi = 10,
  kPoint = 11,
  kPointSet = 12
};

struct PointElement {
  Element element;
  std::string_view label;
  int count;
  int lines = 0;                         // that it takes in the file
  std::vector<Vec3> points, directions;  // the latter of MDI only
};

// Told of everything in the order of the file.
class Listener {
 public:
  virtual ~Listener() = default;
  virtual void sequence_number(long long) {}  // before its line
  virtual void other_line(std::string_view) {}
  virtual void points_begin(const PointElement&) {}  // with its head only; comments may follow
  virtual void points_end(const PointElement&) = 0;
  virtual bool probes() const { return false; }  // a point whose direction is 0, 0, 0 is refused
};

// 0, kErrEndOfFile inside an element, or kErrWithOwnText. The message names file and line.
[[nodiscard]] int VDAReadEntireFile(const std::string& path, Listener& listener);

}  // namespace qt7::vda
