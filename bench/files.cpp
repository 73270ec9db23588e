// The file utilities beside the plain commands, the lister beside the compiler, and long lists and
// texts in the shell's window.
#include "bench/timed.h"
#include "qt7/foundation/wiring.h"
#include "qyd/files/file_utility.h"
#include "qyd/files/files_window.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"
#include "tests/station/file_screens.h"

namespace qt7::qyd {
namespace {

struct AgreeingWindow : ShellWindow, FilesWindow {
  bool ShowError(std::string_view, bool) override { return true; }
  void PutButtonMessage(std::string_view) override {}
  void RemoveButtonMessage() override {}
  void DisplayHIP(std::string_view) override {}
  void RemoveHIP() override {}
  bool homing_cancelled() override { return false; }
  bool ending() override { return false; }
  double now_s() override { return 0; }
  void pass_time() override {}
  bool ask_about(std::string_view, const Paths&) override { return true; }
  bool show_progress(std::string_view) override { return true; }
  void end_progress() override {}
  void SaveRestore(Direction, const Media& media, Chosen then) override {
    then(media[0].device.str());
  }
};

void use(FileUtility& utility, const std::vector<Control> View::*controls, const char* name) {
  for (const View view = utility.view(); const Control& control : view.*controls)
    if (control.name == name) control.act();
}

void type(FileUtility& utility, const std::string& text) {
  utility.input = {.typed = text};
  utility.OkCallback();
}

class Files : public test::FileScreens {
 public:
  void TestBody() override {
    InitQyd(0);
    utilities(10000, 2000);
    utilities(10, 50'000'000);
    lister();
    window();
  }

 private:
  double seconds_of(const std::string& commands) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(std::system(("cd " + tree("/").string() + " && " + commands).c_str()), 0);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  }

  void utilities(int files, std::size_t size) {
    constexpr double kFactor = 1.3;
    const std::string sync = " && sync -f .";
    for (int n = 0; n < files; ++n)
      tree.write("/u/qt7/part/A/info/F" + std::to_string(n), std::string(size, 'x'));
    seconds_of("sync -f .");
    std::printf("%d files of %zu bytes\n", files, size);
    bench::timed("  copy", kFactor * seconds_of("cp -r u/qt7/part/A u/qt7/part/C" + sync), [] {
      const auto copy = FileCopy();
      type(*copy, "/u/qt7/part/A"), type(*copy, "part/B");
    });
    bench::timed("  backup", kFactor * seconds_of("tar cf temp/C.tar u/qt7/part/C" + sync), [] {
      const auto backup = FileBack();
      type(*backup, "/u/qt7/part/B"), use(*backup, &View::collected_buttons, "BuOK");
    });
    bench::timed("  delete", kFactor * seconds_of("rm -r u/qt7/part/C"),
                 [] { type(*FileDel(), "/u/qt7/part/B/*"); });
    seconds_of("rm -r u/qt7/part/B" + sync);
    const auto restore = FileRest();
    restore->begin();
    bench::timed("  restore", kFactor * seconds_of("tar xf temp/C.tar" + sync),
                 [&] { use(*restore, &View::buttons, "QydDoRestore"), restore->OkCallback(); });
    seconds_of("diff -r u/qt7/part/A u/qt7/part/B && rm -r u/qt7/part/* temp/*.tar");
  }

  void lister() {
    std::string lines;
    for (int n = 0; n < 10000; ++n) lines += "MOVE/PROBE; 1, 2, 3\nALIGN/RECALL; A, B\n";
    tree.write("/u/qt7/part/P/program/llf", lines);
    tree.write("/u/qt7/usr_data/sub/S", "S = SUBROUTINE/START;\n" + lines + "SUBROUTINE/END;\n");
    tree.write("/u/tmp/SCRIPT", ".I USER\n.O USER\n.S S\n");
    bench::timed("partfilelist, 20,000 lines",
                 1.5 * seconds_of(test::built_program("sublibmake") + " /u/tmp/SCRIPT"),
                 [this] { run("partfilelist", {"P"}); });
  }

  void window() {
    for (int n = 0; n < 10000; ++n)
      std::filesystem::create_directory(tree("/u/qt7/part/P" + std::to_string(n)));
    std::string text;
    while (text.size() < 10'000'000) text += std::string(70, 'x') + "\n";
    tree.write("/u/qt7/doc/QYD", text);
    start_off_line();
    rest();
    bench::timed("the viewer, 10 MB", 2, [this] { hands->press("Qyd7"), await("viewSearch"); });
    press("viewBigOK", [this] { return !hands->sees("viewSearch"); });
    open_utility("QydFileCopy");
    rest();
    bench::timed("a list of 10,000 names", 0.5,
                 [this] { hands->press("utility/BigOK"), await("QydEntireDir"); });
  }
};

}  // namespace

ShellWindow& the_shell_window() { return only<AgreeingWindow>(); }
FilesWindow& the_files_window() { return only<AgreeingWindow>(); }

}  // namespace qt7::qyd

int main() { qt7::qyd::Files().TestBody(); }
