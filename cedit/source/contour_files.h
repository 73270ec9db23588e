// Which files the contour editor may open and write.
#pragma once
#include <string>
#include <string_view>

namespace qt7::cedit {

// A name from the command line or the file box, as a whole path on this machine.
std::string path_on_disk(std::string_view name);
std::string directory_of(const std::string& path);  // with its last '/'
std::string shown_path(const std::string& path);    // as the system knows it

bool is_in_contour_directory(const std::string& path);  // of a part
// As SCAN/PROFILE looks for it: in capitals, and with an ending. Empty: no scan can have that
// name.
std::string scan_file_name(std::string_view typed);

}  // namespace qt7::cedit
