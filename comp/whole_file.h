// The libraries link nothing of the system, and take file names as they stand.
#pragma once
#include <fstream>
#include <optional>
#include <sstream>
#include <string>

namespace qt7::comp {

inline std::optional<std::string> whole_file(const char* path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) return std::nullopt;
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return bytes.str();
}

}  // namespace qt7::comp
