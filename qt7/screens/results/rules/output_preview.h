// What OK on the results screen does to the program that is being learned.
#pragma once
#include <string_view>

#include "qt7/gui/learn/pcd.h"
#include "qt7/screens/results/rules/report_choices.h"

namespace qt7 {

inline constexpr std::size_t kLongestReportText = 62;

// The feature's own command is still in the command buffer, and the record stands for its label.
// No command behind it names the feature: it would keep the former name.
bool can_be_renamed(const pcd& record);
// In the feature store, the record, the command buffer and the work plane. The name is taken in
// upper case and without blanks; an empty one changes nothing. kErrAborted: another feature has it,
// and stays.
[[nodiscard]] int rename_feature(ReportChoices&, pcd& record, std::string_view typed);

// Puts a command into the buffer for each choice that differs from what the program holds, then the
// reports. None of them runs now.
[[nodiscard]] int OutputPreview(const ReportChoices&);

}  // namespace qt7
