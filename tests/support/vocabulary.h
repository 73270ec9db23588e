// The language's databases, as the build makes them, for a test's private tree.
#pragma once
#include <filesystem>

#include "tests/support/private_tree.h"

namespace qt7::test {

// Call it before anything loads a database.
inline void copy_vocabulary(const PrivateTree& tree) {
  std::filesystem::copy(
      QT7_VOCABULARY, tree("/"),
      std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
}

}  // namespace qt7::test
