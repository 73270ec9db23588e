// What the argument screen proposes for each argument of a command that is learned: a fixed value,
// or what earlier commands of the session left behind.
#pragma once
#include <array>
#include <string>
#include <string_view>

#include "qt7/foundation/units.h"
#include "qt7/store/records.h"

namespace qt7 {

// Values that only serve as proposals. The command that each belongs to keeps them here.
struct ProposedValues {
  std::string alignment_program, second_alignment_name;  // of the last generated alignment
  std::string scan_axes = "XYZ";                         // columns of converted scans
  int sheet_metal_points = 0;
  std::array<double, 4> sheet_metal = {};  // overhang, radius, distance outside, thickness
  int station = 0;                         // that data was last fetched from
  int cad_delay_s = 0;
  double label_distance = 0;
  std::string label_text;
  // Of new CAD features, and of those that measured features become.
  std::string cad_switch, measured_switch;
  std::array<std::string, 2> cad_names, measured_names;
};
ProposedValues& proposed_values();

void InitArgDefaults();

// Writes the proposal, if there is one. 0, or why the argument stays empty.
int ArgDefault(int argument_record, std::string& text);

inline constexpr int kRememberedValues = 17;
// A text that begins with a letter is remembered itself, one that begins with a digit or '*' as the
// value. type: 'I' or 'R'.
void SaveArgDefD(std::string_view text, double value, char type, int units, int slot);
int UseArgDefD(int slot, std::string& text);

// The next command that is learned proposes the switch words that this one was executed with.
int ArgDefUpdateDb(const Co& co);
void ArgDefSaveArgIds(int slot, int argument_record);

}  // namespace qt7
