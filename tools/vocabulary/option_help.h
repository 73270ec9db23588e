// A help page for every option, from its row and those of its arguments.
#pragma once
#include "tools/vocabulary/vocabulary.h"

namespace qt7::vocabulary {

// Adds them to the pages and the index of `written`, and puts all into `installed`. Options whose
// keys are equal share a page; a page that was written by hand comes first on it.
void write_option_help(const Vocabulary& vocabulary, const std::filesystem::path& written,
                       const std::filesystem::path& installed, Problems& problems);

}  // namespace qt7::vocabulary
