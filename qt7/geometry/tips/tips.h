// The current probe tip, kept in the status segment.
#pragma once

namespace qt7 {

inline constexpr int kNotCompensated = -1, kNotFromFile = 1;  // as rbyteoffset of the current tip

void tip_init();        // back to the configured tip; "temptip" is emptied
bool has_tip_in_use();  // else the configured one counts
void tip_diameter(double diameter);
void tip_compensate(bool on);
void tip_offsets(const double offsets[3]);

enum TipValues { kProbeValues = 1, kShaftValues = 4 };
// Shows the tip's diameters in the reserved variables; the probe's always include the shaft's.
void tip_StandList(int values);

[[nodiscard]] int tip_move(bool move);  // turns the wrist to the tip's angles

}  // namespace qt7
