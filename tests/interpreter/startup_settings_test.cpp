// A new program's first lines, and settings as commands.
#include "qt7/interpreter/run/startup_settings.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/link/controller.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/plot/printers/printer_table.h"
#include "qt7/plot/report/tolerance_tables.h"
#include "qt7/store/measuring_context.h"
#include "tests/interpreter/requests.h"

namespace qt7::test {
namespace {

std::string decoded(std::string_view line) {
  std::string text;
  return DecodeStartup(line, text) ? text : "skipped";
}

TEST_F(Requests, StartupLinesShowSettingsAndNames) {
  start(kExecuteMode);
  const std::string product = product_name();
  EXPECT_EQ(decoded("! @P @!rest\n"), "! " + product + " \n");
  EXPECT_EQ(decoded("@-@P\n"), std::string((80 - product.size()) / 2, ' ') + product + '\n');
  EXPECT_EQ(decoded("@!only a note\n"), "skipped");
  EXPECT_EQ(decoded("@-! @C\n"), "skipped");  // no company is set
  EXPECT_EQ(decoded("! by @C\n"), "! by \n");
  EXPECT_EQ(decoded("a@b @\r\n"), "a@b @\n");
  EXPECT_EQ(decoded("! @D%Y\n").size(), 7u);
  EXPECT_THAT(decoded("@v\n"), HasSubstr("VERSION/; 5.020\n"));
  EXPECT_THAT(decoded("@u\n"), HasSubstr("UNITS/MM;"));
  EXPECT_LE(decoded(std::string(500, 'x')).size(), 201u);
}

TEST_F(Requests, APartBeginsWithTheToleranceTables) {
  start(kExecuteMode);
  EXPECT_DOUBLE_EQ(rtab.code_upper[1], 0.01);
  std::string fit = "H7", upper, lower;
  EXPECT_TRUE(FindIsoTolerance(kCircle, 10, fit, upper, lower));
}

TEST_F(Requests, AMissingTextBeginsWithTheStartupFile) {
  start(kLearnMode);
  EXPECT_EQ(GuiInter(PREPROCBLK), -90);
  std::string commands;
  int64_t position = 0;
  RewindCoRTL(position);
  for (Co co; ReadCoRTL(co);) commands += std::to_string(co.comm_opt_num) + ' ';
  EXPECT_EQ(commands, "20000 20000 20000 4001 1100 1102 1200 ");
}

TEST_F(Requests, LengthsOfSettingsFollowTheUnit) {
  std::string settings = tree.read("/u/qt7/sys_data/files/sysconfed.bin");
  const auto set = [&](int item, auto value) {
    memcpy(&settings[item * 64], &value, sizeof value);
  };
  set(1, 1);
  set(16, 25.4);
  set(13, 50.0);
  tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  ASSERT_EQ(InitConfigure(), 0);
  Co co;
  ASSERT_TRUE(GetCurrentSettings(co, 1200));
  EXPECT_EQ(co.ar[0].arg, "50");
  EXPECT_EQ(co.ar[3].arg, "1");
  ASSERT_TRUE(GetCurrentSettings(co, 50));
  EXPECT_EQ(co.comm_opt_num, 1101);
  EXPECT_FALSE(GetCurrentSettings(co, 7));
}

TEST_F(Requests, ASettingOutsideItsRangeIsRefused) {
  std::string settings = tree.read("/u/qt7/sys_data/files/sysconfed.bin");
  const int32_t huge = INT32_MAX;
  memcpy(&settings[setting::kAutoExecute * 64], &huge, sizeof huge);
  tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  cv()->LearnMode = kExecuteMode;
  ASSERT_EQ(GuiInter(RESETALL), 0);
  EXPECT_EQ(GuiInter(RESETTREE), kErrArgumentsNeeded);
  EXPECT_THAT(explained_error(kErrArgumentsNeeded),
              testing::StartsWith("Settings of this station: "));
}

TEST_F(Requests, SettingsWithoutADistanceBeforeAHitStopNoProgram) {
  std::string settings = tree.read("/u/qt7/sys_data/files/sysconfed.bin");
  settings.replace(setting::kApproachDistance * 64, 8, 8, '\0');
  tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  vtalk.prehit = 9;
  ASSERT_EQ(compile("! nothing\n"), 0);
  EXPECT_EQ(vtalk.prehit, 2.54);
  EXPECT_EQ(screen, "") << "a run begins with an empty text";
  EXPECT_EQ(execute(), 0);
  EXPECT_THAT(screen, HasSubstr(" 2.54, 2.54, 50, 50, 3\ncounts, as the settings"));
}

TEST_F(Requests, APaperThatTheStationDoesntKnowStopsNoProgram) {
  std::string settings = tree.read("/u/qt7/sys_data/files/sysconfed.bin");
  settings.replace(setting::kPaper * 64, 6, "LETTER");
  tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  PrIn[0].description = "Model";
  start(kExecuteMode);
  PrIn[0] = {};
}

TEST_F(Requests, ADirectoryOfBlanksIsNone) {
  std::string settings = tree.read("/u/qt7/sys_data/files/sysconfed.bin");
  settings.replace(setting::kPartDirectory * 64, 63, 63, ' ');
  tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  fakes().PrteAskOk = [](std::string_view, std::string_view question) {
    ADD_FAILURE() << question;
    return false;
  };
  start(kExecuteMode);
}

TEST_F(Requests, SetupReachesTheMeasuringContext) {
  Misc = {};
  ASSERT_EQ(compile("SETUP/DEFAULT; , , YES\nSETUP/OPTION; ON\n"), 0);
  ASSERT_EQ(execute(), 0);
  EXPECT_TRUE(Misc.autoexec && Misc.flatness);
  EXPECT_FALSE(Misc.formplot);
  Misc = {};
}

TEST_F(Requests, ToolAndControllerCanBeRead) {
  ASSERT_EQ(compile("FILE/WRITE; SCREEN, \"%s %d %d %d\", TOOL.NAME, TOOL.NUMBER, TOOL.LAST, "
                    "SYSTEM.PROTOCOL\nSINCE = SYSTEM.LINKTIME > 0\n"
                    "FILE/WRITE; SCREEN, \" %d\", SINCE\n"),
            0);
  ToolData.tool_names[2] = "STAR";
  ToolData.tool_names[5] = "LONG";
  ToolData.slot_of_tool = 2;
  ASSERT_EQ(execute(), 0);
  EXPECT_EQ(screen, "STAR 2 5 3 1");
  ToolData = {};

  ASSERT_EQ(compile("FILE/WRITE; SCREEN, \"%d %d %d\", SYSTEM.SERVO, SYSTEM.MODEL, "
                    "SYSTEM.SERVOERR\n"),
            0);
  SETservotypemodel(4, 2);
  SetServoError(7, "");
  screen.clear();
  ASSERT_EQ(execute(), 0);
  EXPECT_EQ(screen, "4 2 7");
}

}  // namespace
}  // namespace qt7::test
