// The editors as their operator meets them.
#include <sys/wait.h>

#include "qt7/foundation/settings/access_table.h"
#include "sim/operator/hands.h"
#include "sim/operator/virtual_display.h"
#include "tests/editors/installed.h"
#include "tests/support/pictures.h"
#include "tests/system/running_system.h"

namespace qt7::test {
namespace {

class Editors : public Installed {
 protected:
  ~Editors() override {
    if (pid_ && kill(pid_, SIGKILL) == 0) waitpid(pid_, nullptr, 0);
  }

  void start(std::vector<std::string> words) {
    pid_ = start_program(built_program(words[0]), words);
    await("toolbar/BigEscape");
  }
  void await(const char* name, bool seen = true) {
    ASSERT_TRUE(wait_for([&] { return hands.sees(name) == seen; })) << name;
  }
  void press(const char* button, const std::function<bool()>& has_effect) {
    ASSERT_TRUE(wait_for([&] {
      if (has_effect()) return true;
      hands.press(button);
      std::this_thread::sleep_for(std::chrono::milliseconds(300));
      return has_effect();
    })) << button;
  }
  void press(const char* button, const char* shows) {
    press(button, [&] { return hands.sees(shows); });
  }
  void fill(const char* field, const char* text) {
    ASSERT_TRUE(hands.press(field) && hands.fill(field, text)) << field;
  }
  void acknowledge() {
    await("msgeOK");
    press("msgeOK", [&] { return !hands.sees("msgeOK"); });
  }
  void save_and_leave() { leave_by("toolbar/BigOK"); }
  void leave_by(const char* button) {
    press(button, "msgeOK");
    int status = -1;
    press("msgeOK", [&] { return !pid_ || (waitpid(pid_, &status, WNOHANG) && !(pid_ = 0)); });
    EXPECT_EQ(status, 0);
  }

  sim::VirtualDisplay display;
  sim::Hands hands;

 private:
  int pid_ = 0;
};

TEST_F(Editors, ASettingIsRefusedCorrectedAndSavedWithScreenshots) {
  start({"sysconfed", "-VAREL"});
  picture("sysconfed_general");
  press("page2", "item26");
  press("BigPageUp", "item20");
  fill("item20", "1,5");
  hands.press("item16");
  await("msgeOK");
  picture("sysconfed_refused");
  acknowledge();
  fill("item20", "7");
  press("BigPrinter", "msgeOK");  // there is no server
  acknowledge();
  picture("sysconfed_machine");
  press("BigHelp", "viewSearch");
  picture("sysconfed_help");
  press("viewBigOK", [&] { return !hands.sees("viewSearch"); });
  save_and_leave();
  EXPECT_EQ(word_at("sysconfed.bin", 64 * 20), 7);
}

TEST_F(Editors, AParameterIsChangedWithScreenshots) {
  start({"ctlparmed"});
  press("BigBotOfFile", "parameter159");
  press("BigPageDown", "parameter0");
  fill("parameter1", "-12");
  picture("ctlparmed");
  save_and_leave();
  EXPECT_EQ(word_at("syspar.bin", 4), -12);
}

TEST_F(Editors, ACutFileIsToldOfAtTheStart) {
  tree.write(kFiles + "syspar.bin", "cut");
  start({"ctlparmed"});
  acknowledge();
  leave_by("toolbar/BigEscape");
  EXPECT_EQ(tree.read(kFiles + "syspar.bin"), "cut");
}

TEST_F(Editors, ThereIsNoWayToSaveInTheReadOnlyMode) {
  for (const char* editor : {"sysconfed", "ctlparmed", "pwadmin"}) {
    start({editor, "-R"});
    EXPECT_FALSE(hands.sees("toolbar/BigOK")) << editor;
    leave_by("toolbar/BigEscape");
  }
}

TEST_F(Editors, AFunctionIsGuardedWithScreenshots) {
  start({"pwadmin"});
  fill("password0", "Op7");
  for (const char* password : {"password1", "password2"}) ASSERT_TRUE(hands.press(password));
  ASSERT_TRUE(hands.strike_key("password2", "m"));
  picture("pwadmin_passwords");
  press("page2", "level5-3");
  hands.press("level5-3");
  hands.press("ask5-1");
  picture("pwadmin_levels");
  save_and_leave();
  EXPECT_EQ(tree.read(kFiles + "password.bin").size(), 672u);
  EXPECT_EQ(std::pair(word_at("password.bin", 132), word_at("password.bin", 412)), std::pair(4, 2));
  PWbin table;
  ReadPWfile(table);
  EXPECT_EQ(table.password[0], "Op7");
  EXPECT_EQ(table.password[1], "JQ9") << "nothing was typed";
  EXPECT_EQ(table.password[2], "m") << "not in addition to the old one";
}

TEST_F(Editors, ANominalFileIsChosenAndChangedWithScreenshots) {
  for (const char* name : {"DOOR", "HOOD"}) tree.write(kNominals + name, kSevenPoints);
  start({"nomalign"});
  press("file", "ListOk");
  hands.press("List");
  picture("nomalign_files");
  press("ListOk", [&] { return !hands.sees("ListOk"); });
  fill("field111", "81.5");
  picture("nomalign");
  ASSERT_TRUE(hands.press("name") && hands.type("name", "hood"));
  await("msgeOK");
  picture("nomalign_replace");
  press("msgeESC", [&] { return !hands.sees("msgeOK"); });
  save_and_leave();
  EXPECT_THAT(tree.read(kNominals + "DOOR"), testing::HasSubstr("A\tA2\t81.5\t5\t-5\t?\t?\t?\n"));
}

}  // namespace
}  // namespace qt7::test
