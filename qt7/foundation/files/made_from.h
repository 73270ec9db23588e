// A converted file names its source in its head, so that nobody takes it for another's.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// "Made from PLATE.DXF, 4711 bytes, checksum 0123456789abcdef", at most 72 letters for a name that
// file_kinds.h allows. Ask before reading the source: it may change meanwhile.
std::string made_from(const std::string& source);
// With a checksum of the settings, too, where these decide what is made.
std::string made_from(const std::string& source, std::string_view settings);

// Whether the head names this source as it is now, whatever became of its date. A file without such
// a line is up to date while it is the newer one.
bool is_up_to_date(const std::string& converted, const std::string& source);

}  // namespace qt7
