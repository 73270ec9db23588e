// The binary files that the programs read, made from the tables.
#pragma once
#include "tools/vocabulary/texts.h"
#include "tools/vocabulary/vocabulary.h"

namespace qt7::vocabulary {

// Writes all databases of English and of each language in data/languages below the tree's root.
void write_databases(const std::filesystem::path& data, const std::filesystem::path& root,
                     Problems& problems);

}  // namespace qt7::vocabulary
