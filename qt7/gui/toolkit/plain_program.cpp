#include "qt7/gui/toolkit/plain_program.h"

#include <Xm/XmAll.h>

#include <cstdio>
#include <cstdlib>

#include "qt7/foundation/errors.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/events/toolkit_messages.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/popups/popups.h"

namespace qt7 {
namespace {

constexpr const char* kSharedFiles[] = {"src.uid",    "msg.uid",   "msge.uid",
                                        "prterr.uid", "pause.uid", "help.uid"};
constexpr InterfaceCallback kSharedCallbacks[] = {{"HelpCmds", HelpCmds},
                                                  {"UID_create", UID_create}};
constexpr int kMainWait = 1;

void open_files(int& argc, char** argv, PlainProgram program) {
  for (const char* file : kSharedFiles) program.interface_files.push_back(file);
  for (const InterfaceCallback& callback : kSharedCallbacks) program.callbacks.push_back(callback);
  const int error =
      open_interface(argc, argv, uidFullPath(program.interface_files), program.callbacks);
  InitErrorDb();
  if (error) end_for_want_of("/u/qt7/xeq/*.uid", error);
}

}  // namespace

Widget start_plain_program(int& argc, char** argv, const PlainProgram& program) {
  open_files(argc, argv, program);
  Toolkit& kit = toolkit();
  XtVaSetValues(kit.toplevel, XmNtitle, program.title.c_str(), nullptr);
  refuse_close_request(kit.toplevel);
  size_main_window(program.width, program.height);
  kit.mainwin = XtVaCreateWidget(program.name, xmFormWidgetClass, kit.toplevel, XmNresizePolicy,
                                 XmRESIZE_NONE, nullptr);
  ResourceCreate();
  name_window(kit.mainwin);
  take_toolkit_messages();
  xkey_startup();
  msge_create();
  msg_create();
  Prte_create();
  Pause_create();
  if (program.help_index) help_create(program.help_index);
  return kit.mainwin;
}

void show_plain_program() {
  UID_resolve();
  XtRealizeWidget(toolkit().toplevel);
}

int run_plain_program() {
  show_plain_program();
  return WaitLoop("main", false);
}

void end_plain_program(int status) { end_wait(kMainWait, "main", status); }

std::string_view PlainHost::main_help_topic() { return current_help(); }

void PlainHost::end_with_error(std::string_view text, int code) {
  const std::string message = std::string(text) + "\n" + GetError(code);
  std::fprintf(stderr, "%s\n", message.c_str());
  if (MsgeIsReady() && !msge_is()) msge_ok("", message);
  leave();
}

void PlainHost::leave() {
  std::fflush(nullptr);
  std::_Exit(EXIT_FAILURE);
}

bool WindowEvents::serve_once(int, bool polling) {
  if (serve_display()) return true;
  if (!polling && !wait_has_ended()) NextCall();
  return false;
}

}  // namespace qt7
