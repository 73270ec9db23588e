// A part's scan programs between text and stored form.
#include <gmock/gmock.h>

#include "tests/xeq/tool_run.h"
#include "xeq/scan_compiler.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

class ScanCompiler : public ToolRun {
 protected:
  const std::string parts_ = ".I P\n.O P\n";
  const std::string folder_ = "/u/qt7/part/P/contour/";
  const std::string text_ = "S1 = SCAN/START;\n SCAN/DIAM; 2.5\n SCAN/END;\n";
};

TEST_F(ScanCompiler, GoesBothWays) {
  tree.write(folder_ + "S1", text_);
  ASSERT_EQ(run(scan_compiler, parts_ + ".S S1\n.X ignored\n"), 0) << printed;
  for (const char* suffix : {".R", ".T", ".L", ".E"})
    EXPECT_TRUE(tree.exists(folder_ + "S1" + suffix)) << suffix;

  std::filesystem::remove(tree(folder_ + "S1"));
  ASSERT_EQ(run(scan_compiler, parts_ + ".A S1\n.S S1\n"), 0) << printed;
  EXPECT_EQ(tree.read(folder_ + "S1"), text_);
  EXPECT_TRUE(tree.exists(folder_ + "S1.R"));
}

TEST_F(ScanCompiler, ReportsTheFailingLine) {
  EXPECT_EQ(run(scan_compiler, parts_ + ".S\n.S NONE\n"), 1);  // -256 has an empty low byte
  EXPECT_THAT(printed, HasSubstr("/u/tmp/SCRIPT(3) >> 1\n.S\n"));
  EXPECT_EQ(run(scan_compiler, parts_ + ".A\n"), 1);
  EXPECT_EQ(run(scan_compiler, ".I\n"), -254 & 0xff);
  EXPECT_EQ(run(scan_compiler, parts_ + ".S NONE\n"), -250 & 0xff);

  tree.write(folder_ + "S1", "A = 1\n");
  EXPECT_EQ(run(scan_compiler, parts_ + ".S S1\n"), -136 & 0xff);
  EXPECT_THAT(printed, HasSubstr("S1(1): A = 1\n"));
  EXPECT_FALSE(tree.exists(folder_ + "S1.R"));
}

}  // namespace
}  // namespace qt7::test
