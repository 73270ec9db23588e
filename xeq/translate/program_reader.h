// The statements of a CAD model or a scan program, for the translators that write them out.
// The tool has called InitToolGen and ResetLibGT.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

// Arguments of the CAD features; their values follow from kCadValues on.
enum CadSlot { kCadLayer = 1, kCadStyle = 2, kCadColour = 3, kCadValues = 4 };

// Asking for a number where there is a name or an expression gives 0 and ends the reading, after
// the visit, with a message that names the line.
class Statement {
 public:
  Statement(const Co& co, std::string_view path, int line, double unit = 1, bool in_block = false)
      : co_(co), path_(path), line_(line), unit_(unit), in_block_(in_block) {}

  int code() const { return co_.comm_opt_num; }
  std::string_view label() const { return co_.Label; }
  // Of a model's feature: CAD/LINK puts it into a block, and the model doesn't show it.
  bool in_block() const { return in_block_; }
  bool given(int slot) const;
  std::string_view word(int slot) const;  // in capitals; empty when not given
  int choice(int slot) const;             // place among the argument's switch words; -1 for none
  double number(int slot) const;          // 0 when not given
  Vec3 vector(int slot) const;            // three numbers
  // In the unit that the whole reading has.
  double unit() const { return unit_; }
  double length(int slot) const { return unit_ * number(slot); }
  Vec3 point(int slot) const;             // three lengths that must be given
  bool is_partial(int angle_slot) const;  // a round feature, with its start angle there
  // Of the file that the argument names. Empty when there is none.
  std::vector<Vec3> point_file(int slot) const;
  std::string text(int slot) const;  // of a quoted argument
  std::string text() const;          // of a comment, or the lines of a text block

  struct Measured {
    Vec3 point, probing_direction;
  };
  std::optional<Measured> measured() const;  // of the two statements that are points of a scan

  // Says in the reply what the drawing can't hold of the feature: "becomes a point".
  void warn(std::string_view loss) const;
  // kErrWithOwnText, with a message that names file and line.
  [[nodiscard]] int refuse(std::string_view what) const;
  int fault() const { return fault_; }  // of the first argument that couldn't be read

 private:
  void note_fault(int slot, std::string_view what) const;

  const Co& co_;
  std::string_view path_;
  int line_;
  double unit_;
  bool in_block_;
  mutable int fault_ = 0;
};

// A visit answers 0 to go on, or the status with which the reading ends.
using VisitStatement = std::function<int(const Statement&)>;

// path is that of the program's text, as part_file gives it. 0, a visit's status, or that of
// finding and compiling the program.
[[nodiscard]] int read_scan(const std::string& path, const VisitStatement& visit);
// A scan can come from a program that ran in another unit, so it says itself which one it has.
// inches: stays as it is when the scan doesn't say.
[[nodiscard]] int read_scan_and_unit(const std::string& path, bool& inches,
                                     const VisitStatement& visit);
// Begins the remark in which a model made from an IGES file says its unit when it has no statement
// for it, as older ones haven't.
inline constexpr std::string_view kUnitRemark = "! Unit Flag ";
// A model says its unit in CADMAN/UNITS, and may have point files in the other one. All lengths
// are given in the first that it says. inches: stays as it is when the model doesn't say.
[[nodiscard]] int read_model(const std::string& path, std::optional<bool>& inches,
                             const VisitStatement& visit);

}  // namespace qt7
