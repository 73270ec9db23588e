// The key under which the help of a command's option stands.
#pragma once
#include <algorithm>
#include <string>
#include <string_view>

namespace qt7 {

inline std::string help_key(std::string_view command_word, std::string_view option_word) {
  constexpr std::size_t kOfCommand = 4, kKeyLength = 10;
  std::string key = std::string(command_word.substr(0, kOfCommand)).append("_").append(option_word);
  key.resize(std::min({key.size(), kKeyLength, key.find('*')}));
  return key;
}

}  // namespace qt7
