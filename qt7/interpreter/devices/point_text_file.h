// Text files of measured values, a feature per line, under columns that a "#" line names.
#pragma once
#include <string_view>

#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

// Stores the lines as BASE[1], BASE[2], ... and their number as BASE[0]. Values are in part
// coordinates, with inches in inches. What was stored before an error stays.
int f_ascii(std::string_view path, std::string_view base, bool inches, const AlignRec& part);

}  // namespace qt7
