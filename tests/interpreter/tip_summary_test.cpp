// What the operator reads about qualified tips.
#include "qt7/interpreter/devices/tip_summary.h"

#include <algorithm>

#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tips.h"
#include "tests/interpreter/running_program.h"

namespace qt7::test {
namespace {

class TipSummaries : public RunningProgram {
 protected:
  static std::string summary(const std::string& name) {
    std::string text;
    EXPECT_EQ(TipSummary(name, kTextArea, &text), 0);
    return text;
  }
};

TEST_F(TipSummaries, ShowWhatATipHas) {
  files().FD[kTextArea].DecPrec[0] = 3;
  files().FD[kTextArea].DecPrec[1] = 4;
  EXPECT_EQ(summary("?"), "\nTips in file \n\n");
  EXPECT_EQ(TipSummary("", kTextArea), kErrNoTip);
  TipRecord& tip = cv()->tip.data;
  tip.wristtype = 0;
  tip.prbdia = 25.4;
  tip.xyz[2] = -1234.5678;
  ASSERT_EQ(tip_write(kTempTip, "NEW"), 0);
  EXPECT_EQ(summary("NEW"),
            "Tip: NEW\n"
            "Offset:             0.000      0.000  -1234.568\n"
            "Diameter:          25.400\n\n");
  cv()->inch = 1;
  EXPECT_NE(summary("").find("Diameter:          1.0000\n"), std::string::npos);
  cv()->inch = 0;

  tip.npts = 9;
  tip.taper = tip.vectcomp = 1;
  tip.wristtype = 1;
  tip.shaftdiam = 2;
  tip.angle = 1;
  ASSERT_EQ(tip_write(kTempTip, "ALL"), 0);
  const std::string all = summary("ALL");
  EXPECT_EQ(std::count(all.begin(), all.end(), '\n'), 14);
  EXPECT_NE(all.find("Apex angle:     57.296\n"), std::string::npos) << all;

  cv()->tip.file_name = "SET";
  EXPECT_EQ(summary("?"), "\nTips in file SET\n\n" + summary("NEW") + all);
  screen.clear();
  ASSERT_EQ(TipSummary("NEW", kTextArea), 0);
  EXPECT_NE(screen.find(summary("NEW")), std::string::npos) << screen;
  EXPECT_EQ(TipSummary("NONE", kTextArea), kErrNoRecord);
}

}  // namespace
}  // namespace qt7::test
