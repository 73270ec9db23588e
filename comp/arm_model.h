// The errors of a horizontal-arm machine, and what they do to a point.
#pragma once
#include <array>
#include <vector>

namespace qt7::comp {

inline constexpr int kAxisTables = 6, kAxisSamples = 51;

struct ArmAxis {
  double bending = 0;                             // V
  double start = 0;                               // of the tables; the file holds its negative
  double reference = 0;                           // P
  double constant = 0;                            // C
  double step = 0;                                // 0: no tables
  double tables[kAxisTables][kAxisSamples] = {};  // three displacements, three angles
};

// Values at equal steps along the arm or the long axis.
struct StepTable {
  std::vector<double> values;
  double step = 1;
  double at(double place) const;  // 0 beyond the table
};

enum class ArmMode { kBendingProfile = 0, kPlain = 1, kLongAxis = 2 };

struct ArmMachine {
  std::array<ArmAxis, 3> axes;
  std::array<StepTable, 3> bending;
  StepTable long_axis;
  ArmMode mode = ArmMode::kPlain;
  int arm = 0;  // the Y axis of the second one runs the other way
};

// How far below the start of the Z tables the point lies.
inline double arm_height(const ArmMachine& machine, const double point[3]) {
  return machine.axes[2].start - point[2];
}

void correct_arm_point(const ArmMachine& machine, int type, const double extension[3],
                       double point[3]);

}  // namespace qt7::comp
