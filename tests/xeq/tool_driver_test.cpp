// Scan programs are opened for the translators, and written back when these are done.
#include "xeq/tool_driver.h"

#include <gmock/gmock.h>

#include "qt7/foundation/option_codes.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "tests/xeq/tool_run.h"

namespace qt7::test {
namespace {

using testing::UnorderedElementsAre;

class ScanPrograms : public ToolRun {
 protected:
  ScanPrograms() {
    tree.write("/u/qt7/part/P/contour/S1", "S1=SCAN/START;\n! one\nSCAN/END;\n");
    EXPECT_EQ(InitToolGen("TRANSLATOR"), 0);
  }
  ~ScanPrograms() override { CloseToolGen(); }
  std::string text() const { return tree.read("/u/qt7/part/P/contour/S1"); }
  std::vector<std::string> files() const { return names_in("/u/qt7/part/P/contour"); }
};

TEST_F(ScanPrograms, AreChangedThroughTheirStoredForm) {
  const std::string old = text();
  ASSERT_EQ(OpenScanFileGT("P", "S1", 2), 0);
  EXPECT_THAT(files(), UnorderedElementsAre("S1", "S1.R", "S1.T", "S1.L", "S1.E"));
  ASSERT_EQ(CloseScanFileGT(0, 2), 0);
  EXPECT_THAT(files(), UnorderedElementsAre("S1"));
  EXPECT_EQ(text(), old);

  ASSERT_EQ(OpenScanFileGT("P", "S1", 2), 0);
  Co co;
  ASSERT_EQ(SetCoToLineNoRTL(2, co), 0);
  co.comm_opt_num = op::kDeleted;
  ASSERT_EQ(ModifyCoPosRTL(co), 0);
  ASSERT_EQ(CloseScanFileGT(4, 2), 0);
  EXPECT_THAT(files(), UnorderedElementsAre("S1"));
  EXPECT_EQ(text(), "S1 = SCAN/START;\n SCAN/END;\n");
}

TEST_F(ScanPrograms, KeepTheStoredFormWhenTheTextCantBeWritten) {
  ASSERT_EQ(OpenScanFileGT("P", "S1", 1), 0);
  ASSERT_EQ(CloseAllRTL(kKeepFiles), 0);
  std::string bytes = tree.read("/u/qt7/part/P/contour/S1.R");
  tree.write("/u/qt7/part/P/contour/S1.R", bytes.substr(0, bytes.size() - 1));
  const std::string old = text();
  LookUp entry;
  ASSERT_EQ(MakeStdAloneRTL(1, 0x30100, "/u/qt7/part/P/contour/", "S1", "S1", "r+", entry), 0);
  EXPECT_EQ(CloseScanFileGT(4, 1), -131);
  EXPECT_EQ(text(), old);
  EXPECT_EQ(files().size(), 5u);
}

TEST_F(ScanPrograms, OfNoTextOrAnEmptyOneAreRefused) {
  EXPECT_EQ(OpenScanFileGT("P", "NONE", 1), -250);
  tree.write("/u/qt7/part/P/contour/EMPTY", "");
  EXPECT_EQ(OpenScanFileGT("P", "EMPTY", 1), -250);
  tree.write("/u/qt7/part/P/contour/BAD", "BAD = SCAN/START;\n");
  testing::internal::CaptureStdout();
  EXPECT_EQ(OpenScanFileGT("P", "BAD", 1), -135);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  EXPECT_THAT(files(), UnorderedElementsAre("S1", "EMPTY", "BAD"));
}

}  // namespace
}  // namespace qt7::test
