// The table of fits: which deviations a hole or shaft of a diameter may have.
#pragma once
#include "tools/vocabulary/table_file.h"

namespace qt7::vocabulary {

// The bytes of the installed file, made from rows "units MM|INCH", "limits NUMBER..." and
// "NAME UPPER/LOWER...".
std::string fit_table(const std::filesystem::path& file, Problems& problems);

}  // namespace qt7::vocabulary
