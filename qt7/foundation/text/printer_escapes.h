// Texts name a printer's codes by the escape "\!" and a name, which is the length of its rest as a
// digit, and the rest: "\!2FF".
#pragma once
#include <functional>
#include <string>
#include <string_view>

namespace qt7 {

std::string replace_escapes(std::string_view text,
                            const std::function<std::string_view(std::string_view name)>& bytes_of);
std::string without_escapes(std::string_view text);  // as a reader sees it

}  // namespace qt7
