// A program that loads a compensation library by its name, in a directory of its own.
#pragma once
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "comp/whole_file.h"
#include "tests/support/build_tree.h"

#define EXPORTED(name) reinterpret_cast<decltype(&name)>(dlsym(library_, #name))

namespace qt7::comp {

using Point = std::array<double, 3>;
inline auto is_at(const Point& point) {
  return testing::Pointwise(testing::DoubleNear(1e-9), point);
}

class Host : public testing::Test {
 protected:
  Host() {
    std::string name = std::filesystem::temp_directory_path() / "compXXXXXX";
    std::filesystem::current_path(directory_ = mkdtemp(name.data()));
  }
  ~Host() override {
    if (library_) dlclose(library_);
    std::filesystem::current_path(outside_);
    std::filesystem::remove_all(directory_);
  }

  void load(const std::string& name) {
    library_ = dlopen(test::built_program(name).c_str(), RTLD_NOW);
  }

  static std::vector<std::string> exports_of(const std::string& name) {
    const std::string list = "nm -D --defined-only -j " + test::built_program(name) + " > exports";
    EXPECT_EQ(std::system(list.c_str()), 0);
    std::ifstream file("exports");
    return {std::istream_iterator<std::string>(file), {}};
  }
  static void write(const char* path, const std::string& bytes) { std::ofstream(path) << bytes; }
  static std::string binary(const std::vector<double>& values) {
    return {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(double)};
  }

  void* library_ = nullptr;
  const std::filesystem::path outside_ = std::filesystem::current_path();
  std::filesystem::path directory_;
};

}  // namespace qt7::comp
