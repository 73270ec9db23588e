// A directory tree of its own for one test, removed at the end.
#pragma once
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

namespace qt7::test {

class PrivateTree {
 public:
  PrivateTree() {
    char name[] = "/tmp/qt7-test-XXXXXX";
    root_ = mkdtemp(name);
    for (const char* folder :
         {"u/tmp", "temp", "usr/bin", "u/qt7/xeq", "u/qt7/database", "u/qt7/part",
          "u/qt7/sys_data/files", "u/qt7/run_data/tip", "u/qt7/run_data/alignment",
          "u/qt7/run_data/merge", "u/qt7/run_data/table", "u/qt7/run_data/toolchange",
          "u/qt7/def_data/misc", "u/qt7/usr_data/misc"})
      std::filesystem::create_directories(root_ / folder);
    setenv("QT7_ROOT", root_.c_str(), 1);
  }
  ~PrivateTree() {
    unsetenv("QT7_ROOT");
    std::error_code ignored;
    std::filesystem::remove_all(root_, ignored);
  }
  PrivateTree(const PrivateTree&) = delete;

  // Where a system path such as "/u/qt7/xeq/XX" stands on disk.
  std::filesystem::path operator()(const std::string& system_path) const {
    return root_ / system_path.substr(1);
  }
  void write(const std::string& system_path, const std::string& bytes) const {
    std::filesystem::create_directories((*this)(system_path).parent_path());
    std::ofstream((*this)(system_path), std::ios::binary) << bytes;
  }
  std::string read(const std::string& system_path) const {
    std::ostringstream bytes;
    bytes << std::ifstream((*this)(system_path), std::ios::binary).rdbuf();
    return bytes.str();
  }
  bool exists(const std::string& system_path) const {
    return std::filesystem::exists((*this)(system_path));
  }

 private:
  std::filesystem::path root_;
};

}  // namespace qt7::test
