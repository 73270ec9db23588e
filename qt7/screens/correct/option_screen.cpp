#include "qt7/screens/correct/option_screen.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/common/toggles.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {
namespace {

constexpr int kOptionButtons = 40;
constexpr uint32_t kAnyButton = 1, kTrace = 0x2000000;

constexpr WidgetRow kParts[] = {
    {"", "ExecScreen", kPlain},
    {"xoptLLF", "ErrorLLFLine", kPaper},
    {"xoptOPTBOX", "ExecScreen", kPlain},
    {"xoptCMDS", "Toolbar", kFrame},
    {"xoptCMDS.xoptERRMSG", "Errors", kNo},
    {"xoptCMDS.xoptESC", "Escape", kNo, "ESC.ICN"},
    {"xoptCMDS.xoptOK", "OK", kYes, "OK.ICN"},
};

Form form;
Question question("xq.wait");

}  // namespace

void xopt_create() {
  form = x_screen("xoptFORM", kParts);
  for (int i = 0; i < kOptionButtons; ++i)
    add_toggle(form["xoptOPTBOX"], "xoptOPTION" + std::to_string(i), "ExecScreen", " ",
               [i](bool) { lprintf(kTrace, "OptionScreenToggle: %d\n", i); });
  on_press(form["xoptOK"], question.command(kAnyButton, "xCmds", [] { question.answer(0); }));
  on_press(form["xoptESC"],
           question.command(kAnyButton, "xCmds", [] { question.answer(kErrNoOption); }));
}

int OptionScreen(std::string_view title, int command, int error, std::string& name) {
  lprintf(kTrace, "OptionScreen: %s\n", std::string(title).c_str());
  const CatalogueCommand* entry = db_Cmd(command);
  if (!entry || entry->options.empty()) return kErrNoOption;
  show_fitted(form["xoptLLF"], title, kFixed18);
  show_fitted(form["xoptERRMSG"], GetError(error), kFont14);
  Widget box = form["xoptOPTBOX"];
  std::size_t index = 0;
  for (Widget button : p_GetChildren(box)) {
    const bool used = index < entry->options.size();
    if (used) LabelSetString(button, entry->options[index].name);
    manage(button, used);
    ++index;
  }
  p_RadioBoxSetIndex(box, 0);
  const int result = question.ask(title, [] {
    x_up(form.widget());
    offer_button(form["xoptOK"]);
    return 0;
  });
  x_down("OptionScreenCmds");
  if (result == 0) name = entry->options[std::max(p_RadioBoxGetIndex(box), 0)].name;
  return result;
}

}  // namespace qt7
