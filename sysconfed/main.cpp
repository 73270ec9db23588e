// sysconfed shows and changes the settings of the installation:
//   sysconfed [-R] [-KERROW | -MORLIX | -VAREL]
#include <algorithm>
#include <cstdio>
#include <utility>

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/gui/editor/frame.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "sysconfed/model.h"

namespace qt7::editor {
namespace {

constexpr const char* kGroupIcons[] = {"MENU.QYD",   "MACHINE.QYD",    "PROBE.QYD", "MEASURE.QYD",
                                       "OUTPUT.QYD", "SYSCONFED6.QYD", "MENUB5.ICN"};
constexpr int kTitleLine = 2;
constexpr int kTop = 20, kLine = 30, kValueLeft = 425, kValueWidth = 335, kLongestNumber = 10;

class SettingsWindow {
 public:
  SettingsWindow(Frame& frame, SettingsModel& model, bool read_only)
      : frame_(frame), model_(model), rows_(model.rows()) {
    for (int row = 0; row < model.rows();) row = add_page(row);
    for (int group = 1; group <= SettingsModel::kGroups; ++group)
      frame.add_page_button("Sysconfed" + std::to_string(group), kGroupIcons[group - 1],
                            model.title(group), [this, group] { show_group(group); });
    frame.add_ways_out(read_only, [this] { return save(); });
    frame.add_help_file("/u/qt7/doc/Sysconfed");
    page_up_ = frame.add_tool(Tool::kPageUp, [this] { turn_page(-1); });
    page_down_ = frame.add_tool(Tool::kPageDown, [this] { turn_page(1); });
    frame.add_tool(Tool::kPrint, [this] {
      if (collect()) print_or_tell("/u/tmp/sysconfed.dump", model_.printout());
    });
    show_group(1);
  }

 private:
  struct Row {
    Widget label = nullptr, field = nullptr, range = nullptr;
    std::string refused;  // is told only once
  };

  int lines_of(int row) const {
    const auto texts = model_.choices(row);
    const auto offered =
        std::ranges::count_if(texts, [](const auto& text) { return !text.empty(); });
    return std::max(1, static_cast<int>(offered + 1) / 2);
  }

  // Gives the first row of the next page.
  int add_page(int first) {
    const SysConfDef& start = model_.definition(first);
    int end = first, lines = 0;
    while (end < model_.rows() && model_.definition(end).group == start.group &&
           model_.definition(end).page == start.page)
      lines += lines_of(end++);
    pages_[start.group].push_back(frame_.pages());
    Widget page = frame_.add_page();
    const int step = std::clamp((kPageHeight - kTop) / lines, 8, kLine);
    for (int row = first, y = kTop; row < end; y += step * lines_of(row++))
      add_row(page, row, y, step);
    return end;
  }

  void add_row(Widget page, int row, int y, int step) {
    const SysConfDef& definition = model_.definition(row);
    const std::string name = "item" + std::to_string(definition.item);
    const int height = step - 3;
    rows_[row].label = add_label(page, {15, y, 400, height}, model_.label(row));
    if (definition.type == 's')
      return add_choices(page, name, {kValueLeft, y, kValueWidth / 2, step}, 2, model_.choices(row),
                         model_.choice(row), [this, row](int choice) { choose(row, choice); });
    const bool is_text = definition.type == 't';
    if (!is_text && model_.range(row).empty()) return;
    Widget field = rows_[row].field =
        add_field(page, name, {kValueLeft, y, is_text ? kValueWidth - 3 : 125, height},
                  model_.text(row), is_text ? kLongestTextSetting : kLongestNumber);
    if (!is_text)
      rows_[row].range = add_label(page, {553, y, 215, height}, model_.range(row), kFont12);
    on_leaving(field, [this, row] { check(row); });
  }

  void check(int row) {
    const std::string text = model_.text(row);
    if (model_.take(row)) {
      if (model_.definition(row).item == setting::kColourFile) use_colour_file(text);
    } else if (!msge_is() && std::exchange(rows_[row].refused, text) != text) {
      tell(model_.definition(row).type == 't' ? model_.refusal(row) : message(kNotAllowed, text));
    }
  }

  void choose(int chosen_row, int choice) {
    model_.choose(chosen_row, choice);
    for (int row = 0; row < model_.rows(); ++row) {
      show_fitted(rows_[row].label, model_.label(row), kFont14);
      if (rows_[row].field) show_in_field(rows_[row].field, model_.text(row));
      if (rows_[row].range) show_fitted(rows_[row].range, model_.range(row), kFont12);
    }
    show_title();
  }

  void show_title() {
    const std::size_t pages = pages_[group_].size();
    frame_.set_title(
        model_.title(group_) +
        (pages > 1 ? "   " + std::to_string(page_ + 1) + '/' + std::to_string(pages) : ""));
  }

  void show_group(int group) {
    if (pages_[group].empty()) return;
    group_ = group;
    page_ = 0;
    for (Widget button : {page_up_, page_down_}) manage(button, pages_[group].size() > 1);
    turn_page(0);
  }

  void turn_page(int by) {
    const int pages = static_cast<int>(pages_[group_].size());
    if (pages == 0) return;
    page_ = (page_ + by + pages) % pages;
    frame_.show_page(pages_[group_][page_]);
    show_title();
  }

  bool collect() {
    const std::string fault = model_.GetWidgetValues();
    return fault.empty() || (tell(fault), false);
  }

  bool save() {
    if (!collect()) return false;
    for (const std::string& warning : {model_.unit_warning(), model_.radians_warning()})
      if (!warning.empty() && !ask(warning)) return false;
    return save_file(kSettingsPath, model_.unreadable(), [this] { return model_.save(); });
  }

  Frame& frame_;
  SettingsModel& model_;
  std::vector<Row> rows_;
  std::vector<int> pages_[SettingsModel::kGroups + 1];  // of the frame, by group
  int group_ = 1, page_ = 0;
  Widget page_up_, page_down_;
};

int edit_settings(int argc, char** argv) {
  const Options options = read_options(argc, argv);
  std::printf("SYSCONFED: CONTROL=%d, READONLY=%d\n", options.CONTROL, options.read_only);
  SettingsModel model;
  const std::string fault = model.InitSysconfed(options.CONTROL);
  if (!fault.empty()) std::fputs("sysconfed: InitSysconfed() error - exiting ! ! !\n", stderr);
  if (OpenDb()) return std::fputs("sysconfed: OpenDb() error - exiting ! ! !\n", stderr), 0;
  Frame frame(argc, argv, "sysconfed", kTitleLine);
  if (!fault.empty()) return frame.give_up(fault);
  SettingsWindow window(frame, model, options.read_only);
  return frame.run(model.unreadable() ? message(kUnreadable, kSettingsPath) : "");
}

}  // namespace
}  // namespace qt7::editor

int main(int argc, char** argv) { return qt7::editor::edit_settings(argc, argv); }
