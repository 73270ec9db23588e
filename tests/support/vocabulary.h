// What the build makes for an installation, for a test's private tree: the language's databases
// and the settings.
#pragma once
#include <filesystem>

#include "tests/support/build_tree.h"
#include "tests/support/private_tree.h"

namespace qt7::test {

// Call it before anything loads a database.
inline void copy_vocabulary(const PrivateTree& tree) {
  std::filesystem::copy(
      build_path("vocabulary"), tree("/"),
      std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
}

// The settings of a new installation. They count from the next InitConfigure on.
inline void copy_settings(const PrivateTree& tree) {
  std::filesystem::copy(
      build_path("settings/u"), tree("/u"),
      std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
}

}  // namespace qt7::test
