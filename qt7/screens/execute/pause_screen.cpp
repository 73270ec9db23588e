#include "qt7/screens/execute/pause_screen.h"

#include <string>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/link/controller.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {
namespace {

enum PauseButton { kHelp = 1, kOkButton = 2 };

constexpr WidgetRow kParts[] = {
    {"", "ExecScreen", kPlain},
    {"xpauseMSG", "ExecPause", kPlain},
    {"xpauseCMDS", "Toolbar", kFrame},
    {"xpauseCMDS.xpauseHELP", "Help", kAction, "HELP.ICN"},
    {"xpauseCMDS.xpauseOK", "OK", kYes, "OK.ICN"},
};

Form form;
Question question("PauseScreen");

std::string with_consequence(std::string_view text) {
  constexpr int kMayMove = 639;
  if (without_controller() || asks_whether_to_move()) return std::string(text);
  return std::string(text) + "\n\n" + GetTextPtr(kText20, kMayMove);
}

}  // namespace

void xpause_create() {
  form = x_screen("xpauseFORM", kParts);
  const auto ok = question.command(kOkButton, "xpausecmds_ok", [] { question.answer(0); });
  question.print_key = ok;
  question.done_key = [ok] {
    if (!done_is_escape_key() || !asks_whether_to_move()) ok();
  };
  on_press(form["xpauseOK"], ok);
  on_press(form["xpauseHELP"], question.help(kHelp, "xpausecmds_help", "XPAUSE"));
}

int PauseScreen(std::string_view text) {
  mp(3, "%s: %s\n", "PauseScreen", std::string(text).c_str());
  show_fitted(form["xpauseMSG"], with_consequence(text), kFontBig);
  const int result = question.ask(text, [] {
    x_up(form.widget());
    without_controller() ? offer_button(form["xpauseOK"]) : offer_no_button(form.widget());
    return 0;
  });
  x_down("xpausecmds_ok");
  return result;
}

}  // namespace qt7
