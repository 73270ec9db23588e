// Labels of the current program, and which of them a jump reaches.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "qt7/foundation/text/text.h"
#include "qt7/store/records.h"

namespace qt7 {

using ListItem = NameRecord;

// Stands for the end of a subroutine that has no label of its own.
inline constexpr std::string_view kEndLabel = "subr/end;";

[[nodiscard]] int WriteLabelRTL(bool to_end, const LabelRTL& label);
// Of the current program or of one that has called it, whose later texts count too.
bool is_program_label(std::string_view name);
// The next label of that name from the command position on, else the first one before it.
int FindLabelRTL(std::string_view name, int64_t& position);
// The next one of that name from the command position on, else the last one before it.
int DeleteLabelRTL(std::string_view name);
// Those of the commands from a position on, which are no more there.
[[nodiscard]] int forget_labels_from(int64_t command);
// Moves the command position to the label; a loop's variable continues or leaves the loop.
int BranchRTL(std::string_view name);
// Their number, or an error when there are more than room. The key is the position.
int ListLabelsRTL(int room, std::vector<ListItem>& labels);

}  // namespace qt7
