// Readers that live in programs with windows. Here they run among the stand-ins of their tests.
#include "printplot/source/jobs.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/gui/macro/page_file.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/plot/engine/engine.h"
#include "qyd/files/archive.h"
#include "sim/operator/program_text.h"
#include "sim/runners/program_runner.h"
#include "tests/fuzz/readers.h"
#include "tests/macro/running_macros.h"
#include "tests/plot/paper_screen.h"

namespace qt7::fuzz {
namespace {

const std::string kMacros = "/u/qt7/usr_data/macro/english/";

void require(bool holds, const char* what) {
  if (!holds) std::fprintf(stderr, "SUMMARY: %s\n", what), std::abort();
}

bool macro_failed = false;

void start_macro_language() {
  register_runner_handlers();
  XdvName = kNoController;
  done_pause_ms() = 0;
  require(copy_file("/u/qt7/sys_data/files/sysconfed.bin",
                    "/u/qt7/sys_data/files/Dsysconfed.bin") == 0 &&
              GuiInter(INITSYS) == 0,
          "no interpreter");
  set_hook("buf_hook", buf_hook);
  set_hook("exec_hook", exec_hook);
  set_hook("misc_hook", misc_hook);
  set_hook("merr_hook", [](int32_t command, int result, int32_t&) {
    macro_failed |= command == QT_DEL && result < 0;
    return result;
  });
  register_macro_hooks();
  require(QT_startup(0) == 0 && QT_init(0) == 0 && cmd_read() == 0, "no macros");
}

void begin_learning() {
  static bool started = false;
  if (!std::exchange(started, true)) start_macro_language();
  std::string path;
  require(make_part_directories("P") == 0, "no part");
  f_InitFiles("P", "P", path);
  lay_file("/u/qt7/part/P/program/P", "! learned\n");
  cv()->LearnMode = kLearnMode;
  for (const int request : {RESETALL, RESETTREE, PREPROCBLK})
    require(GuiInter(request) == 0, "no program");
  forget_global_variables();
  macro_failed = false;
}

int plot_on_paper(const char* plotter, const std::string& path, Dice& dice) {
  constexpr int kUpright = 6, kTurned = 7;
  require(InitConfigure() == 0, "no settings");
  lay_file("/temp/paper", "");
  driver::Device device("/temp/paper", {});
  require(device.open_first(), "no paper");
  driver::Printer printer(0, plotter, device);
  PrintData data;
  data.file = path;
  data.device = dice.one_in(2) ? kUpright : kTurned;
  ServerMessage job;
  job.code = spool::kPlotOnDevice;
  job.set(data);
  return driver::Jobs(printer).run(job).status != spool::kPrinted;
}

}  // namespace

int read_macro(const std::string& input, Dice&) {
  constexpr int kScreens = 10, kTurns = 1000;
  begin_learning();
  lay_file(kMacros + "T.MAC", input);
  run_macro("T", true, true, true);
  for (int screen = 0; screen < kScreens; ++screen) {
    for (int turn = 0; turn < kTurns && NextCall();) ++turn;
    if (!top_frame()) break;
    resume_macro(0);  // OK
  }
  abort_macrofile(kErrAborted);
  return macro_failed || BuildAscii() != 0;
}

int read_page(const std::string& input, Dice&) {
  constexpr std::size_t kMostButtons = 100;
  begin_learning();
  lay_file(kMacros + "T.PAG", input);
  PageButton page;
  page.name = "T";
  std::vector<PageButton> buttons;
  return page_load_MENUB(page, kMostButtons, buttons) != 0;
}

int read_plot(const std::string& input, Dice& dice) {
  const std::string path = "/temp/plot";
  lay_file(path, input);
  if (dice.one_in(2))
    return plot_on_paper(dice.one_in(2) ? "HP-GL plotter" : "HP-GL/2 plotter", path, dice);
  test::PaperScreen screen;
  int32_t writing = 1;
  plot::Engine engine(screen, writing);
  if (dice.one_in(2)) return engine.PlotFile(path, false, false, plot::KeepState::kNever) != 0;
  require(engine.open({{plot::kPixels, 0, 0, 400, 300}, plot::kScreenDevice, "/temp/sum"}) == 0,
          "no plot");
  return engine.PlotFileAdd(path, true, false, false, {1, 2}) != 0;
}

int read_archive(const std::string& input, Dice&) {
  namespace fs = std::filesystem;
  lay_file("/temp/archive", input);
  qyd::Job job(0, 0);
  qyd::Members members = qyd::list_archive("/temp/archive", job);
  for (qyd::Member& member : members) member.chosen = true;
  qyd::extract("/temp/archive", members, job);
  for (const auto& entry : fs::recursive_directory_iterator("../changes")) {
    const std::string path = "/" + entry.path().lexically_relative("../changes").string();
    const bool was_there =
        std::ranges::count(Texts{"/temp", "/temp/archive", "/u", "/u/tmp"}, path);
    require(was_there || (path + "/").starts_with("/u/qt7/"), "restored outside the tree");
    require(!entry.is_symlink() && (entry.is_directory() || entry.is_regular_file()),
            "restored what is no file");
  }
  return job.has_failed();
}

}  // namespace qt7::fuzz
