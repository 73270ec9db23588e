// Where a test or a measurement finds what the build made. Its own program stands in bin/.
#pragma once
#include <filesystem>
#include <string>

namespace qt7::test {

inline std::string build_path(const std::string& name) {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / name;
}

inline std::string built_program(const std::string& name) { return build_path("bin/" + name); }
inline std::string source_path(const std::string& name) { return build_path("source/" + name); }

}  // namespace qt7::test
