// Reads a VDA-FS file: lines of 72 columns and a sequence number, statements "LABEL = NAME / ...".
// Points are evaluated; all else is only handed on.
#pragma once
#include <optional>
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

struct StatementHead {
  std::string_view label, name;
  int element;            // its place in VDALIST, or -1
  std::string_view rest;  // from the slash on
};
StatementHead head_of(std::string_view line);
bool is_comment(std::string_view line);

// VDA-FS has no place for a unit. Ours stands in a comment, and counts for the points that follow.
std::string unit_mark(int unit);  // a place in SUnits
// None for any other line, and for a mark with a word that is no unit.
std::optional<int> marked_unit(std::string_view line);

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

// Points are given in `unit`, which is also that of a file without a mark. 0, kErrEndOfFile inside
// an element, or kErrWithOwnText. The message names file and line.
[[nodiscard]] int VDAReadEntireFile(const std::string& path, int unit, Listener& listener);

}  // namespace qt7::vda
