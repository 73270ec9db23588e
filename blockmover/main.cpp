// blockmover [PART] [DEBUG WORDS]: moves blocks within and between part programs.
#include <X11/Intrinsic.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <string>

#include "blockmover/main_window.h"
#include "blockmover/part_reader.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/gui/toolkit/popups/popups.h"

namespace qt7::blockmover {
namespace {

constexpr std::size_t kLongestPartName = 14;

std::string take_part_name(int& argc, char** argv) {
  if (argc < 2 || argv[1][0] == '-') return {};
  const std::string name = std::string(argv[1]).substr(0, kLongestPartName);
  std::copy(argv + 2, argv + argc + 1, argv + 1);
  --argc;
  return name;
}

XtSignalId end_request;

// A block that was cut from a saved part may be only in an unsaved one, so a signal leads to the
// questions too. A second one ends the program at once.
void end_in_order_at_signals() {
  end_request = XtAppAddSignal(
      toolkit().context, [](XtPointer, XtSignalId*) { end_plain_program(0); }, nullptr);
  struct sigaction action = {};
  action.sa_handler = [](int) { XtNoticeSignal(end_request); };
  action.sa_flags = SA_RESETHAND | SA_RESTART;
  for (const int number : {SIGTERM, SIGINT, SIGHUP}) sigaction(number, &action, nullptr);
}

void edit(const std::string& part, int argc, char** argv) {
  Widget form = start_plain_program(
      argc, argv,
      {.name = "BLOCKMOVER",
       .title = "Block Editor",
       .width = 0,
       .interface_files = {"blockmover_main.uid", "blockmover.uid"},
       .callbacks = {{"BlockCmds", BlockCmds}, {"BlockPartCmds", BlockPartCmds}},
       .help_index = "HELP.IDX"});
  dirLang(GetLangDir());
  block_create(form);
  show_plain_program();
  if (const int error = InitializeBI()) {
    MsgeMsg("MAINERR", "block_init\n" + GetError(error));
    return;
  }
  if (block_init(part)) {
    end_in_order_at_signals();
    WaitLoop("main", false);
    block_close_all();
  }
  FreeBI();
}

}  // namespace
}  // namespace qt7::blockmover

int main(int argc, char** argv) {
  std::printf("Block Editor Starting...\n");
  const std::string part = qt7::blockmover::take_part_name(argc, argv);
  argc = qt7::debug_init(argc, argv);
  if (argc <= 0) {
    std::printf("Block editor exiting...\n");
    return 0;
  }
  qt7::blockmover::edit(part, argc, argv);
  std::printf("BlockEditor Exiting...\n");
}
