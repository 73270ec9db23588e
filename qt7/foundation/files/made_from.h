// A converted file names its source in its head, so that nobody takes it for another's.
#pragma once
#include <string>

namespace qt7 {

// "Made from PLATE.DXF of 2026-12-31 23:59:59, 4711 bytes", at most 72 letters for a name that
// file_kinds.h allows. Ask before reading the source: it may change meanwhile.
std::string made_from(const std::string& source);

// Whether the head names another source, or this one as it was before a change. A file without such
// a line doesn't.
bool is_from_another(const std::string& converted, const std::string& source);

}  // namespace qt7
