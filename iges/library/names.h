// What the numbers of entity types and forms are called.
#pragma once
#include <cstdint>
#include <string_view>

namespace qt7::iges {

inline constexpr std::string_view kUndefined = "?? UNDEFINED ??";

std::string_view enum2nam(int32_t type);
// Empty for form 0 of a type that has no forms.
std::string_view form_name(int32_t type, int32_t form);

}  // namespace qt7::iges
