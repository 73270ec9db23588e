#include "qt7/screens/execute/ways_on.h"

#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/screens/common/move_question.h"
#include "qt7/screens/run/recovery.h"

namespace qt7 {

void WaysOn::create(const Form& form, const char* caller, std::function<void(int)> chosen) {
  form_ = form;
  chosen_ = std::move(chosen);
  for (const WayRow& row : rows_) {
    on_press(form[row.name], question.command(row.button, caller, [this, &row] { press(row); }));
    if (row.label) show_fitted(form[row.label], GetSID(row.text_id), kFont14);
  }
}

void WaysOn::offer(int usable_buttons) {
  for (const WayRow& row : rows_) {
    CmdsSensitiveChild(form_[row.name], question.buttons, row.button, usable_buttons & row.button);
    if (row.button != kRecoveryRestart) continue;
    const std::string text = restart_label();
    mp(3, "x_filenameSet: name=%s, %s\n", row.label, text.c_str());
    show_fitted(form_[row.label], text, kFont14);
  }
}

void WaysOn::press(const WayRow& row) const {
  if (row.button == kRecoveryHelp) return void(help_entry(row.help));
  const std::string to_confirm = recovery_question(row.button);
  const auto confirm =
      row.button == kRecoveryRestart || row.button == kRecoveryRetry ? confirm_move : MsgeConfirm;
  if (to_confirm.empty() || confirm(row.help, to_confirm)) chosen_(row.button);
}

}  // namespace qt7
