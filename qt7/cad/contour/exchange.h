// One request to the contour analysis program, and its reply.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/ipc/messages/contour_messages.h"

namespace qt7::contour {

// Sends com_mat and waits without a time limit. After success com_mat2 is the reply, and ca_drop
// names the output.
[[nodiscard]] int SendContMsg(int32_t code, std::string_view command, std::string_view option);

// rule: as for ExpandScanName. The file needn't exist.
[[nodiscard]] int CreateFileName(int rule, ScanName& field, std::string_view name);

// A numeric analysis of the scan's latest measurement, whose output is not shown.
[[nodiscard]] int RunContourAnalysis(std::string_view scan);

int ReMapErrorNumber(int number);  // the analysis program's, as an error code

}  // namespace qt7::contour
