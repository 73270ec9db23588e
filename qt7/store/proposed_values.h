// What commands leave behind for the argument screen to propose next time.
#pragma once
#include <array>
#include <string>

namespace qt7 {

// Values that only serve as proposals. The command that each belongs to keeps them here.
struct ProposedValues {
  std::string alignment_program, second_alignment_name;  // of the last generated alignment
  std::string scan_axes = "XYZ";                         // columns of converted scans
  int sheet_metal_points = 0;
  std::array<double, 4> sheet_metal = {};  // overhang, radius, distance outside, thickness
  int station = 0;                         // that data was last fetched from
  int cad_delay_ms = 100;
  double label_distance = 0;
  std::string label_text;
  // Of new CAD features, and of those that measured features become.
  std::string cad_switch, measured_switch;
  std::array<std::string, 2> cad_names, measured_names;
};
inline ProposedValues& proposed_values() {
  static ProposedValues values;
  return values;
}

}  // namespace qt7
