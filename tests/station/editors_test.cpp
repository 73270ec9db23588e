// The editors as the shell starts them.
#include "qt7/foundation/settings/config.h"
#include "tests/station/file_screens.h"

namespace qt7::test {
namespace {

class ShellEditors : public FileScreens {
 protected:
  ShellEditors() {
    for (const std::string name : {"sysconfed", "ctlparmed", "pwadmin", "nomalign"})
      install(name.c_str(), "/u/qt7/xeq/" + name + ".exe");
  }

  // A press that is repeated would start the editor again.
  void start_editor(const std::string& option) {
    press("Qyd8", "utilities");
    click(("utilities/" + option).c_str());
    click("utilities/BigOK");
  }
  void leave_editor(const std::string& form, const char* button) {
    press((form + "/toolbar/" + button).c_str(), "msgeOK");
    press("msgeOK", [&] { return !hands->sees(form); });
  }
  void give_password(const char* password) {
    await("formdialog");
    hands->type("text", password);
  }
  bool is_printed(const char* text) {
    return wait_for([&] { return tree.read("/temp/printer.prn").find(text) != std::string::npos; });
  }
};

TEST_F(ShellEditors, ASettingIsChangedPrintedAndSavedWithScreenshot) {
  start_station();
  start_editor("QydSysconfed");
  await("item5");
  ASSERT_TRUE(hands->press("item5") && hands->fill("item5", "Burr and Sons"));
  picture("shell_sysconfed");
  hands->press("SYSCONFED/toolbar/BigPrinter");
  EXPECT_TRUE(is_printed("Burr and Sons"));
  leave_editor("SYSCONFED", "BigOK");
  ASSERT_EQ(InitConfigure(), 0);
  EXPECT_STREQ(TextConf(setting::kCompanyName), "Burr and Sons");
  press("utilities/BigEscape", "captions");
}

TEST_F(ShellEditors, AStationWithoutPrinterSaysThatNothingIsPrinted) {
  start_off_line();
  start_editor("QydSysconfed");
  await("item5");
  hands->press("SYSCONFED/toolbar/BigPrinter");
  await("msgeOK");
}

TEST_F(ShellEditors, ANewPasswordCountsAtOnce) {
  start_off_line();
  start_editor("QydPwadmin");
  give_password("JQ9");
  await("password2");
  ASSERT_TRUE(hands->press("password2") && hands->fill("password2", "Boss7"));
  leave_editor("PWADMIN", "BigOK");
  click("utilities/BigOK");
  give_password("Boss7");
  await("password2");
  leave_editor("PWADMIN", "BigEscape");
}

TEST_F(ShellEditors, WithoutItsPasswordANominalFileIsOnlyShownAndPrintedWithScreenshot) {
  tree.write("/u/qt7/usr_data/321nom/DOOR",
             "1\nMETRIC\n0.01\n5\n+Z\n+Y\n+X\nL L1 10 10 0 0 0 1\nL L2 90 10 0 ? ? ?\n"
             "L L3 50 60 10 ? ? ?\nA A1 10 0 -5 ? ? ?\nA A2 81.5 5 -5 ? ? ?\nO O1 0 30 -5 ? ? ?\n");
  guard(right::kEditNominals, kManagerLevel);
  start_station();
  open_utility("QydTextEdit");
  type_name("/u/qt7/usr_data/321nom/DOOR");
  await("NOMALIGN");
  give_password("wrong");
  await("msgeESC");
  press("msgeESC", [&] { return !hands->sees("msgeESC"); });
  picture("shell_nomalign");
  hands->press("NOMALIGN/toolbar/BigPrinter");
  EXPECT_TRUE(is_printed("A2         81.5"));
  EXPECT_FALSE(hands->sees("NOMALIGN/toolbar/BigOK") || hands->sees("BigSave"));
  leave_editor("NOMALIGN", "BigEscape");
  leave_utility();
}

}  // namespace
}  // namespace qt7::test
