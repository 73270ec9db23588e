// An editor's printout goes to the printer through the message server.
#pragma once
#include <string>
#include <string_view>

namespace qt7::editor {

std::string dated_heading(std::string_view title);

// Written to the scratch file first. True once the spooler has its own copy.
[[nodiscard]] bool print_text(const std::string& path, std::string_view text, int device = 0,
                              bool delete_after = false);
[[nodiscard]] bool print_file(const std::string& path, int device, bool delete_after);

}  // namespace qt7::editor
