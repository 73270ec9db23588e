// Runs a console tool's scripts in a tree of its own and keeps what it prints.
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/support/vocabulary.h"
#include "xeq/tool_script.h"

namespace qt7::test {

class ToolRun : public testing::Test {
 protected:
  ToolRun() {
    copy_vocabulary(tree);
    copy_settings(tree);
    std::filesystem::create_directories(tree("/u/tmp/in"));
    std::filesystem::create_directories(tree("/u/tmp/out"));
  }

  // The exit status as a shell sees it.
  int run(const ScriptTool& tool, const std::string& script) {
    tree.write("/u/tmp/SCRIPT", script);
    std::string name = "TOOL", path = "/u/tmp/SCRIPT";
    char* arguments[] = {name.data(), path.data()};
    testing::internal::CaptureStdout();
    const int result = run_tool(tool, 2, arguments);
    printed = testing::internal::GetCapturedStdout();
    return result & 0xff;
  }
  std::vector<std::string> names_in(const std::string& folder) const {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(tree(folder)))
      if (entry.is_regular_file()) names.push_back(entry.path().filename());
    return names;
  }

  PrivateTree tree;
  std::string printed;
};

}  // namespace qt7::test
