// The operator's day at the shell, and the ways in which it can end.
#include "tests/station/station.h"
#include "tests/station/machine_terminal.h"

namespace qt7::test {
namespace {

TEST_F(Station, IsHomedRunsAPartPausesAndEndsWithScreenshots) {
  start_station();
  await("wait");
  picture("shell_start");
  begin_homing();
  picture("shell_homing");
  load_first_part();
  EXPECT_TRUE(tree.exists("/u/qt7/run_data/toolchange/LastTimeHomed"));
  EXPECT_EQ(tree.read("/u/qt7/sys_data/files/partname"), "WAITS");
  picture("shell_ready");

  press("Qyd4", "QydExecute");
  hands->press("BigOK");  // too early: nothing is chosen
  picture("shell_execute");
  // The first Return chooses "Continuously", the second one is for OK.
  EXPECT_TRUE(wait_for([&] {
    hands->strike_key("execute", "Return");
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    return hands->sees("captions");
  }));
  await("xpauseOK");
  EXPECT_FALSE(hands->is_on_top("Qyd5"));
  const int program = process_named("VRXQT7.exe");
  EXPECT_EQ(run("qyd"), 1);  // a second shell
  EXPECT_FALSE(ended(program));
  press("xpauseOK", [&] { return !hands->sees("xpauseOK"); });

  hands->press("Qyd5");
  await("PauseOK");
  await("pause", false);
  end_system();
}

TEST_F(Station, StartsThePrintersAndShowsItsWindowsWithScreenshots) {
  start_station();
  press("Qyd7", "viewSearch");
  rest();
  hands->press("viewSearch");
  EXPECT_TRUE(hands->type("viewSearch", "PASSWORDS"));
  picture("shell_help");
  EXPECT_TRUE(hands->press("viewBigPrinter"));
  EXPECT_TRUE(wait_for(
      [&] { return tree.read("/temp/printer.prn").find("start it again.") != std::string::npos; }));
  press("viewBigOK", [&] { return !hands->sees("viewSearch"); });
  for (const auto& [button, window] :
       {std::pair{"Qyd6", "status"}, {"Qyd8", "utilities"}, {"Qyd9", "files"}}) {
    press(button, window);
    picture(std::string("shell_") + window);
    press("BigEscape", "captions");
  }
  choose("Qyd10", "QydMakePart");
  picture("shell_program");
  press("BigOK", "GetResponse");
  picture("shell_new_part");
  hands->type("GetResponse", "NEW 1");
  EXPECT_TRUE(wait_for([&] { return tree.read("/u/qt7/sys_data/files/partname") == "NEW1"; }));
  press("BigEscape", "captions");
  end_system();
}

TEST_F(Station, ASignalStopsAHoming) {
  start_station();
  begin_homing();
  kill(process_named("qyd"), SIGHUP);
  expect_clean_end();
  EXPECT_TRUE(controller_heard("^Y"));
  EXPECT_FALSE(tree.exists("/u/qt7/run_data/toolchange/LastTimeHomed"));
}

TEST_F(Station, AnInterruptAtTheTerminalHoldsAMove) {
  tree.write("/examples/far.txt",
             "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nSETUP/MEASUREMENT; DCC, AUTO_ON\n"
             "A = MOVE/PROBE; 900, 900, 500\nMOVE/PROBE; 10, 10, 10\nGOTO/; A\n");
  start_station();
  begin_homing();
  load_first_part();
  execute();
  ASSERT_TRUE(wait_for([&] { return controller_heard("> MOVABS"); }));
  const std::size_t before = tree.read("/u/tmp/traffic").size();
  for (const int pid : descendants_of(getpid()))
    if (getpgid(pid) == getpgrp() && name_of_process(pid) != "Xvfb") kill(pid, SIGINT);
  expect_clean_end();
  EXPECT_THAT(tree.read("/u/tmp/traffic").substr(before), testing::ContainsRegex("\\^[YZ]"));
}

TEST_F(Station, AMachineThatWasSwitchedOffIsToBeHomedNextWithScreenshot) {
  const MachineTerminal terminal{tree};
  tree.write("/examples/far.txt",
             "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 10, 10, 10\n");
  tree.write("/examples/far.edited.txt", "A copy that a run has kept\n");
  terminal.lend_to([&] { start_station(); });
  begin_homing();
  EXPECT_FALSE(tree.exists("/u/qt7/part/FAR_EDITED"));
  load_first_part();
  terminal.type("restart\n");
  execute();
  await("xerrABORT");
  const std::size_t before = tree.read("/u/tmp/traffic").size();
  press("xerrABORT", [&] { return !hands->sees("xerrABORT"); });
  EXPECT_TRUE(wait_for([&] {
    return tree.read("/u/tmp/traffic").find("SHOW AUTZER", before) != std::string::npos;
  }));
  await("msg", false);
  picture("shell_not_homed");
  kill(runner, SIGTERM);
  expect_clean_end();
}

TEST_F(Station, ALostDisplayStopsAHoming) {
  start_station({"--own"});
  begin_homing("NF5G5XYZ");
  hands.reset();
  display.reset();
  expect_clean_end();
  EXPECT_TRUE(controller_heard("NFFm40"));
}

TEST_F(Station, GuardedFunctionsAskInTheShellAndInTheMeasuringProgramWithScreenshot) {
  guard(right::kExecute, kOperatorLevel);
  guard(right::kEditText, kServiceLevel);
  guard(right::kMakePart, kManagerLevel);
  ASSERT_EQ(sim::store_program("WRONG", "V1=NOSUCH+1\n"), 0);
  tree.write("/u/qt7/shell/dovi", "#!/bin/sh\ntouch \"$QT7_ROOT/edited\"\n");
  start_off_line();
  load_first_part();
  for (const char* typed : {"jq9", "JQ9"}) {
    EXPECT_FALSE(process_named("VRXQT7.exe"));
    choose("Qyd4", "QydExecute");
    press("BigOK", "formdialog");
    picture("shell_password");
    hands->type("text", typed);
    await("captions");
  }
  press("xerrEDIT", "formdialog");
  EXPECT_FALSE(tree.exists("/edited"));
  ASSERT_TRUE(
      wait_for([&] { return tree.read("/journal").find("Password") != std::string::npos; }));
  hands->type("text", "KOLMARTEX");
  EXPECT_TRUE(wait_for([&] { return tree.exists("/edited"); }));
  press("xerrABORT", [&] { return hands->is_on_top("Qyd10"); });

  choose("Qyd9", "QydTextEdit");
  press("BigOK", "formdialog");
  hands->type("text", "KOLMARTEX");
  await("utility");
  press("utility/BigEscape", "files");
  press("files/BigEscape", "captions");

  choose("Qyd10", "QydMakePart");
  press("BigOK", "formdialog");
  kill(runner, SIGTERM);
  expect_clean_end();
}

TEST(Shell, AnotherAccountIsToldWhoseSystemItIs) {
  const PrivateTree tree;
  std::filesystem::permissions(tree("/"), std::filesystem::perms(0755));
  std::filesystem::permissions(tree("/u/qt7/sys_data"), std::filesystem::perms(0555));
  const char* as_another =
      geteuid() == 0 ? "setpriv --reuid=65534 --regid=65534 --clear-groups " : "";
  FILE* shell = popen((as_another + built_program("qyd") + " < /dev/null").c_str(), "r");
  std::string said(1000, '\0');
  said.resize(fread(said.data(), 1, said.size(), shell));
  EXPECT_EQ(pclose(shell), 0);
  EXPECT_THAT(said, testing::HasSubstr("belongs to the account "));
}

TEST_F(Station, ADeadServerIsToldOfAndACrashedShellIsClearedUpAfterWithScreenshot) {
  ASSERT_EQ(sim::store_program("WAITS", tree.read("/examples/waits.txt")), 0);
  start_off_line();
  load_first_part();
  execute();
  await("xpauseOK");
  const int program = process_named("VRXQT7.exe");
  kill(runner, SIGKILL);
  await("captions", false);
  start_off_line();
  EXPECT_TRUE(wait_for([&] { return ended(program); }));

  execute();
  await("xpauseOK");
  kill(process_named("msgserver"), SIGKILL);
  await("msg");
  picture("shell_dead_server");
  answer("BigOK");
  await("msg", false);
  end_system();
}

TEST_F(Station, AChangedConfigurationEndsTheProgramBeforeTheControllerIsCalled) {
  const std::string files = "/u/qt7/sys_data/files/", before = tree.read(files + "sysconfed.bin");
  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
  settings.conf[setting::kMachineUse].set(0);
  settings.conf[setting::kLanguage].set(1);  // of which no file is installed
  settings.conf[setting::kColourFile].set(std::string("other"));
  ASSERT_TRUE(settings.WriteSysConfigFile(kVarel));
  std::filesystem::rename(tree(files + "sysconfed.bin"), tree(files + "-VAREL"));
  tree.write(files + "sysconfed.bin", before);
  tree.write("/u/qt7/usr_data/misc/other", "f new RED YELLOW\nc QydWorkWindow new\n");
  tree.write("/u/qt7/xeq/sysconfed.exe",
             "#!/bin/sh\ncd \"$QT7_ROOT" + files + "\" && cp -- \"$1\" sysconfed.bin\n");
  std::filesystem::permissions(tree("/u/qt7/xeq/sysconfed.exe"), std::filesystem::perms::owner_all);
  ASSERT_EQ(sim::store_program("WAITS", tree.read("/examples/waits.txt")), 0);
  start_off_line();
  load_first_part();
  execute();
  await("xpauseOK");
  const int program = process_named("VRXQT7.exe");
  ASSERT_NE(program, 0);

  choose("Qyd8", "QydSysconfed");
  press("BigOK", "msg");  // there is no such line
  EXPECT_TRUE(ended(program));
  kill(runner, SIGTERM);
  expect_clean_end();
}

TEST_F(Station, TheServoTestTalksToTheOwnControllerWithScreenshots) {
  start_station({"--own"});
  choose("Qyd8", "QydService");
  press("BigOK", "service");
  choose("QydStest", "QydStest");
  picture("shell_service");
  press("BigOK", "formdialog");
  rest();
  hands->type("text", "KOLMARTEX");
  press("QydStestStatus", [&] { return controller_heard("NAD85m85"); });
  EXPECT_TRUE(wait_for([&] {  // no command goes out until the status has been shown
    hands->type("StestCommand", "N7M50");
    std::this_thread::sleep_for(std::chrono::seconds(1));
    return controller_heard("< N7X");
  }));
  picture("shell_servo_test");
  kill(runner, SIGINT);
  expect_clean_end();
}

TEST_F(Station, TheCounterBoardIsHomedWithItsHandButtonWithScreenshot) {
  ASSERT_EQ(sim::store_program("PLATE", ""), 0);
  PortEntry ports[kPortEntries] = {
      {.name = {"SERVO"}, .device = {}, .driver = {"MORLIX"}, .text = {}}};
  ASSERT_EQ(PORTwritecodes(ports), 0);
  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(kMorlix), 0);
  settings.conf[setting::kMachineUse].set(0);
  ASSERT_TRUE(settings.WriteSysConfigFile(kMorlix));
  runner = start("qyd_at_board");
  press("Qyd2", "msg");
  picture("shell_board");
  rest();
  tree.write("/u/tmp/hit_button", "");
  await("msg", false);
  load_first_part();
  end_system();
}

}  // namespace
}  // namespace qt7::test
