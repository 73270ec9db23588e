// The whole text of a file of the repository, such as an example.
#pragma once
#include <fstream>
#include <string>

#include "tests/support/build_tree.h"

namespace qt7::test {

inline std::string source_text(const std::string& name) {
  std::string text;
  std::getline(std::ifstream(source_path(name)), text, '\0');
  return text;
}

}  // namespace qt7::test
