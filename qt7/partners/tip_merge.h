// The tip files of several stations become one.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// A file that came from outside has a head of its kind's version, and one or more whole records.
[[nodiscard]] int check_record_file(std::string_view bytes, int kind);

// Both are whole tip files. Of two tips with one name the newer stays, at equal dates `merged`'s.
void merge_tips(std::string& merged, std::string_view other);

}  // namespace qt7
