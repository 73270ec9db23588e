#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/link/machine_controller.h"
#include "qt7/main/measuring_program.h"
#include "tests/support/build_tree.h"
#include "tests/support/private_tree.h"
#include "tests/support/vocabulary.h"

namespace qt7 {

MachineController& controller() { return brand_controller(); }

namespace test {
namespace {

TEST(MeasuringProgram, HasAHandlerForEveryOption) {
  const PrivateTree tree;
  copy_vocabulary(tree);
  InitConfigure();
  ASSERT_EQ(OpenDb(), 0);
  register_measuring_program();
  EXPECT_GE(option_count(), 592);
  for (int i = 0; i < option_count(); ++i) {
    Co co;
    co.comm_opt_num = option_at(i)->code;
    EXPECT_NE(FindFunc(co), nullptr) << GetCmdOptStr(co.comm_opt_num);
  }
  CloseDb();
}

// Of two that run at once. Each calls `says` twice.
void expect_turns(const std::string& commands) {
  const PrivateTree tree;
  tree.write("/list", "no-such-package\n");
  const std::string script = "cd " + tree("/").string() + " && . " +
                             source_path("setup/prepare.sh") +
                             "; says() { echo begins; sleep 0.3; echo ends; }; " + commands +
                             " 2> /dev/null | grep -v Installing > said";
  ASSERT_EQ(std::system(("bash -c '" + script + "'").c_str()), 0);
  EXPECT_EQ(tree.read("/said"), "begins\nends\nbegins\nends\nbegins\nends\nbegins\nends\n");
}

TEST(Scripts, OneTerminalBuildsAFolderAtATime) {
  expect_turns("cmake() { says; }; (build_tree out & build_tree out; wait)");
}

TEST(Scripts, OneCloneInstallsPackagesAtATime) {
  expect_turns("as_root() { says; }; (install_packages list & install_packages list; wait)");
}

TEST(Installation, HasEveryProgramUnderItsNamesAndWorksByItself) {
  const PrivateTree tree;
  const std::string root = tree("/"), xeq = tree("/u/qt7/xeq/");
  const auto runs = [](const std::string& command) {
    return std::system((command + " > /dev/null").c_str()) == 0;
  };
  ASSERT_TRUE(runs("CMAKE_INSTALL_MODE=ABS_SYMLINK " CMAKE_COMMAND " --install " + build_path("") +
                   " --prefix " + root));
  for (const std::string name : {"VRXQT7",      "QT7",          "qyd",
                                 "prtalert",    "blockmover",   "pwadmin",
                                 "contourpad",  "sysconfed",    "ctlparmed",
                                 "nomalign",    "msgserver",    "thermcomp",
                                 "portpump",    "VRXportpump",  "ctllink",
                                 "VRXctllink",  "dotprint",     "vecplot",
                                 "laserprint",  "dxfxlate",     "igesxlate",
                                 "vdaxlate",    "partfilelist", "sublibmake",
                                 "dbrefdoc",    "contourconv",  "contourconv_older",
                                 "scancompile", "dumper",       "progdump",
                                 "cvmon"})
    for (const char* extension : {"", ".exe"})
      EXPECT_EQ(access((xeq + name + extension).c_str(), X_OK), 0) << name << extension;
  for (const char* library : {"volcorr.so", "armdefl32.so", "armdefl32_2.so"})
    EXPECT_EQ(access((xeq + library).c_str(), R_OK), 0) << library;

  // A scan's text is compiled, and comes back from its stored form alone.
  const std::string scan = "/u/qt7/part/P/contour/S.NOM";
  tree.write(scan, "S.NOM = SCAN/START;\nMEASURE/; 1, 2.5, 3, 0, 0, -1\nSCAN/END;\n");
  tree.write("/temp/there", ".I P\n.O P\n.S S.NOM\n");
  tree.write("/temp/back", ".I P\n.O P\n.A S.NOM\n.S S.NOM\n");
  ASSERT_TRUE(runs(xeq + "scancompile " + root + "temp/there"));
  std::filesystem::remove(tree(scan));
  ASSERT_TRUE(runs(xeq + "scancompile " + root + "temp/back"));
  EXPECT_THAT(tree.read(scan), testing::HasSubstr("MEAS/; 1, 2.5, 3, 0, 0, -1\n"));

  // The reference is written from the installed databases, with its lists.
  ASSERT_TRUE(runs("(" + xeq + "dbrefdoc > " + root + "temp/reference)"));
  EXPECT_THAT(tree.read("/temp/reference"), testing::HasSubstr("\nNAME = GEOM/CIRCLE;\n"));
  EXPECT_THAT(tree.read("/u/qt7/doc/dbdump/CanLearn"), testing::HasSubstr("GEOM/CIRCLE;\n"));
}

}  // namespace
}  // namespace test
}  // namespace qt7
