// Tip files: qualified probe tips by name. All work is done on the file "temptip", into which a tip
// file is recalled and from which it is saved.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

inline constexpr char kTempTip[] = "temptip";

// Equal to rdated from a tip's qualification on, until several stations merge their tips.
inline int32_t& qualified_since_merge(TipRecord& tip) { return tip.unused1; }

// Make a tip of the file the current one. move: the wrist turns to it.
// offset: of the record in the file; 0: it is found by its name.
[[nodiscard]] int tip_read(std::string_view file, std::string_view name, int32_t offset, bool move);
// The second tip when the part alignment is mirrored.
[[nodiscard]] int tip_mirror(std::string_view file, std::string_view first,
                             std::string_view second);
// The tip with a table of effective diameters whose frame points best along a direction in machine
// coordinates. wrist: its angles A and B, -1 for any. kErrNoTip: none within the tolerance.
[[nodiscard]] int tip_smart(std::string_view file, const double direction[3], double tolerance_rad,
                            const double wrist[2]);

// With the reference sphere on which they were qualified.
[[nodiscard]] int tip_recall(std::string_view file);
bool tips_at_hand();  // "temptip" has some
// "temptip" is empty afterwards, and further tips are qualified on the file's reference sphere.
[[nodiscard]] int tip_assoc(std::string_view file);
// question: number of the question that the operator is asked before a file is replaced, or 0.
[[nodiscard]] int tip_save(std::string_view file, int question);

// The current tip under a name; alone: in the place of all tips in the file.
[[nodiscard]] int tip_write(std::string_view file, std::string_view name);
[[nodiscard]] int tip_write_alone(std::string_view file, std::string_view name);
// Converts a file of an older version, as writing a tip does.
[[nodiscard]] int tip_update(std::string_view file);
// Another tip that was qualified keeps its offset, and the current one stays in use.
[[nodiscard]] int tip_change(std::string_view file, std::string_view name, double diameter);

struct TipShaft {
  double direction[3];  // machine coordinates
  double diameter, overhang;
};
void set_shaft(TipRecord& tip, const TipShaft& shaft);
// Of a tip in "temptip", and of the current one.
[[nodiscard]] int tip_shaft(std::string_view name, const TipShaft& shaft);

}  // namespace qt7
