// pwadmin sets the passwords, and which of them each function asks for:  pwadmin [-R]
#include <algorithm>
#include <cstdio>

#include "pwadmin/model.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/gui/editor/frame.h"
#include "qt7/gui/toolkit/help/help_window.h"

namespace qt7::editor {
namespace {

constexpr int kTitleLine = 6, kLevelsLeft = 275, kModesLeft = 606, kColumn = 80, kLine = 30;
constexpr int kLevelButtons = 4, kModeButtons = 2, kManagerButton = kLevelButtons - 1;

void add_headings(Widget page, const Lines& texts) {
  for (int n = 0; n < kLevelButtons + kModeButtons; ++n) {
    const int x =
        n < kLevelButtons ? kLevelsLeft + n * kColumn : kModesLeft + (n - kLevelButtons) * kColumn;
    add_label(page, {x - 2, 30, kColumn, 40}, texts[AccessModel::kHeadings + n], kFont10, true);
  }
}

void add_row(Widget page, AccessRow& row, const Lines& texts) {
  const int y = 75 + kLine * row.line;
  const std::string index = std::to_string(row.index);
  add_label(page, {15, y, row.kind == AccessRow::kCaption ? 740 : 255, kLine - 3}, row.text);
  if (row.kind == AccessRow::kPassword)
    add_hidden_field(page, "password" + index, {kLevelsLeft, y, 140, kLine - 3}, row.password.typed,
                     PasswordSlot::capacity());
  if (row.kind == AccessRow::kYesNo) {
    const std::string words[] = {texts[AccessModel::kYes], texts[AccessModel::kNo]};
    add_choices(page, "level" + index, {kLevelsLeft, y, 2 * kColumn, kLine}, 2, words,
                row.level < 0 ? row.level : row.level == 0,
                [&row](int no) { row.level = no ? 0 : kManagerButton; });
  }
  if (row.kind != AccessRow::kLevel) return;
  add_choices(page, "level" + index, {kLevelsLeft, y, kColumn, kLine}, kLevelButtons,
              std::vector<std::string>(kLevelButtons), row.level,
              [&row](int level) { row.level = level; });
  add_choices(page, "ask" + index, {kModesLeft, y, kColumn, kLine}, kModeButtons,
              std::vector<std::string>(kModeButtons), row.every_time,
              [&row](int mode) { row.every_time = mode; });
}

void add_page(Frame& frame, AccessModel& model, int number) {
  Widget page = frame.add_page();
  bool has_levels = false;
  for (AccessRow& row : model.rows) {
    if (row.page != number) continue;
    add_row(page, row, model.page_texts);
    has_levels |= row.kind == AccessRow::kLevel;
  }
  if (has_levels) add_headings(page, model.page_texts);
  const auto show = [&frame, number, title = model.page_texts[number]] {
    frame.show_page(number);
    frame.set_title(title);
  };
  frame.add_page_button("Sysconfed" + std::to_string(number + 1),
                        "PW" + std::to_string(number) + ".QYD", model.page_texts[number], show);
  if (number == 0) show();
}

int edit_passwords(int argc, char** argv) {
  const bool read_only = argc == 2 && read_options(argc, argv).read_only;
  const int language = InitConfigure() == 0 ? IntConf(setting::kLanguage) : 0;
  if (OpenDb()) return std::puts("OpenDb error"), 0;
  AccessModel model;
  const std::string fault = model.InitPwadmin(language);
  if (!fault.empty()) std::puts("InitPwadmin error");
  Frame frame(argc, argv, "pwadmin", kTitleLine, "PWADMIN.IDX");
  if (!fault.empty()) return frame.give_up(fault);
  for (int page = 0; page < AccessModel::kPages; ++page) add_page(frame, model, page);
  frame.add_tool(Tool::kHelp, [] { help_entry("H_PWADMIN"); });
  frame.add_ways_out(read_only, [&model] {
    if (const std::string refused = model.collect(); !refused.empty()) return tell(refused), false;
    return save_file(kPasswordTable, model.damaged(), [&] { return model.save(); });
  });
  return frame.run(model.damaged() ? message(kUnreadable, kPasswordTable) : "");
}

}  // namespace
}  // namespace qt7::editor

int main(int argc, char** argv) { return qt7::editor::edit_passwords(argc, argv); }
