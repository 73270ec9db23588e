// Lists of points as text: the one that converters write, and one in the operator's format.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/interpreter/devices/checked_format.h"

namespace qt7::contour {

using PointValues = std::array<double, 6>;  // x y z i j k

// A line that holds exactly so many finite numbers replaces the first values.
bool read_point(std::string_view line, std::size_t count, PointValues& values);

class LineFormat {
 public:
  // Such as "-ZXY". 0, kErrAxisTwice or kErrNoSuchValue.
  [[nodiscard]] int set_columns(std::string_view axes);
  // After the columns. Only conversions of real numbers, and at most one for each column.
  [[nodiscard]] int set_format(std::string_view format);
  void append_line(const PointValues& point, std::string& text) const;

 private:
  struct Column {
    std::size_t source;
    double sign;
  };
  struct Field {
    std::string before;
    FormatPiece conversion;
  };
  std::vector<Column> columns_;
  std::vector<Field> fields_;
  std::string ending_;
};

}  // namespace qt7::contour
