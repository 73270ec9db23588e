// The shell with the real server and printer drivers.
#include "qyd/station/server_link.h"

#include "qt7/ipc/processes/process_tree.h"
#include "sim/operator/desk_printers.h"
#include "tests/shell/at_the_shell.h"
#include "tests/support/key_files.h"

namespace qt7::qyd {
namespace {

int running_drivers() {
  return std::ranges::count_if(descendants_of(getpid()), [](int pid) {
    return name_of_process(pid) == "dotprint" && activity_of(pid) != Activity::kEnded;
  });
}

TEST_F(AtTheShell, TheDriversAreEndedAwaitedAndStartedAgain) {
  const test::KeyFiles keys{tree};
  std::filesystem::create_directories(tree("/u/qt7/xeq"));
  std::filesystem::create_directories(tree("/temp"));
  for (const std::filesystem::path path :
       {"/u/qt7/xeq/msgserver", "/u/qt7/xeq/thermcomp.exe", "/u/qt7/xeq/dotprint",
        "/u/qt7/xeq/dotprint.exe", "/usr/bin/xstop", "/usr/bin/KILL_MSGSERVER"})
    std::filesystem::create_symlink(test::built_program(path.stem()), tree(path));
  ASSERT_EQ(sim::enter_print_files(), 0);
  tree.write("/u/qt7/usr_data/printers/CONFIG",
             "\"Dot-matrix black\" dotprint CODES E B T 120 72 60 0\n");
  tree.write("/u/qt7/usr_data/printers/CODES", "?BINARY\n2FF 1 12\n");
  window.each_turn = {[] { usleep(40'000); }, CheckMess};
  ASSERT_EQ(InitMessage(), 0);

  EXPECT_EQ(running_drivers(), 1);
  tree.write("/u/tmp/list", "\fa list\n");
  EXPECT_TRUE(print_file("/u/tmp/list"));
  EXPECT_TRUE(wait_until([&] { return tree.read("/temp/printer.prn") == "a list\n\f"; }, 20))
      << "one sheet, and it leaves the printer";
  for (int round = 0; round < 2; ++round) {
    KillDevs();
    EXPECT_EQ(GetPrtStatus(), 0);
    EXPECT_TRUE(wait_until([] { return running_drivers() == 0; }, 20));
    start_printer_drivers();
    EXPECT_EQ(running_drivers(), 1);
  }
  window.each_turn.push_back([] { window.now += 0.5; });
  EXPECT_EQ(GetPrtStatus(), -1);  // nobody was told to end
  window.each_turn.pop_back();
  stop_server();
  EXPECT_THAT(keys.in_use(), testing::IsEmpty());
}

}  // namespace
}  // namespace qt7::qyd
