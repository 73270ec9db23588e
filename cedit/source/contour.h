// A scan program that is being edited. Each command keeps the text that it came with, and an edit
// changes only the arguments that it is about.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "contourexec/utils/scan_reader.h"

namespace qt7::cedit {

struct Header {
  bool closed = false;
  int type = kProfileScan;
  int units = 1;  // 0 millimetres
  int rows = 0, columns = 0;
  std::string name;  // of the reference
  std::array<double, 6> reference = {};
  double probe_radius = 0;
};

inline constexpr int kPointValues = 6;

struct Point {
  std::array<double, kPointValues> values = {};  // x y z i j k; the direction negated
  bool interrupted = false;                      // a mark stands between it and the point before
  std::size_t command = 0;
};

// In r, phi, z the first two values are polar.
struct Representation {
  bool polar = false, radians = false;
};

class Contour {
 public:
  static constexpr int kMostAdditions = 100;  // points and marks, for each load

  // After a fault nothing has changed.
  [[nodiscard]] ScanFault BuildFile(std::string_view path);
  std::string WriteContour() const;

  const Header& header() const { return header_; }
  const std::vector<Point>& points() const { return points_; }
  int total_points() const { return static_cast<int>(points_.size()); }
  // With four decimals; an expression as it is written. Points count from 0.
  std::string shown_value(int point, int index, Representation = {}) const;

  // The edits answer false when they are refused, and then change nothing.
  bool DeletePoints(int first, int count);
  // -1: before the first. The new one lies halfway to the next, or where its neighbour lies: at an
  // end, before a mark, and beside expressions.
  bool AddPoint(int after);
  bool ModifyInterrupt(int point, bool on);
  bool ModifySetupProfile(bool closed);
  void set_value(int point, int index, double value);  // one that can_hold
  static bool can_hold(double value);

 private:
  struct Command {
    int32_t code;
    std::string text;
    std::array<double, kPointValues> values = {};
  };

  void take(const ScanCommand& command);
  std::string written_value(int point, int index) const;
  bool has_expression(int point) const;
  bool add(std::size_t place, int32_t code, std::string text,
           const std::array<double, kPointValues>& values = {});
  void list_points();

  std::vector<Command> commands_;
  std::vector<Point> points_;  // follows from the commands
  Header header_;
  int extra_ = kMostAdditions;
};

}  // namespace qt7::cedit
