// nomalign edits the nominal files of 3-2-1 alignments:  nomalign [NAME]
#include <Xm/List.h>

#include <cstdio>

#include "nomalign/model.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/gui/editor/frame.h"
#include "qt7/gui/editor/printing.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/gui/toolkit/popups/password.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7::editor {
namespace {

constexpr int kTitleLine = 5, kLongestValue = 24, kMargin = 10, kLine = 29, kHeight = 26;
constexpr int kItemWidth = 188, kFieldWidth = 107;

class FileList {
 public:
  FileList(std::string_view title, std::function<void(const std::string&)> chosen)
      : shell_(make_popup_shell("ListPop", "nomalign")) {
    Widget form = add_form(shell_, "ListForm", {0, 0, 300, 380}, "SysconfedMainWindow");
    XtVaSetValues(form, XmNwidth, scaled(300), XmNheight, scaled(380), nullptr);
    add_label(form, {0, 0, 300, 30}, title, kFont18, true, "ArgScreenTitle");
    list_ = XmCreateScrolledList(form, const_cast<char*>("List"), nullptr, 0);
    place(XtParent(list_), 5, 35, 290, 270);
    SetLabelFGBG(list_, "KeyinField", kAddLabel, kBlack, kWhite);
    name_window(list_);
    manage(list_, true);
    const auto take = [this, chosen] {
      if (selected_ < 0) return;
      widget_pop(shell_);
      chosen(names_[selected_]);
    };
    on_callback(list_, XmNbrowseSelectionCallback, [this](void* reason) {
      selected_ = static_cast<XmListCallbackStruct*>(reason)->item_position - 1;
    });
    on_callback(list_, XmNdefaultActionCallback, [take](void*) { take(); });
    Widget bottom = add_form(form, "ListBottomForm", {0, 310, 300, 70}, "SysconfedToolbar");
    add_picture_button(bottom, "ListAbort", {10, 5, 60, 60}, "BigEscape", "ESC.ICN", "",
                       [this] { widget_pop(shell_); });
    add_picture_button(bottom, "ListOk", {230, 5, 60, 60}, "BigOK", "OK.ICN", "", take);
    manage(bottom, true);
    manage(form, true);
  }

  void open() {
    names_ = NominalModel::files();
    selected_ = -1;
    ListDeleteItems(list_);
    ListAddItems(list_, names_, 0);
    widget_push(shell_, window_cursor(kHandCursor), 212, 101);
  }

 private:
  Widget shell_, list_;
  std::vector<std::string> names_;
  int selected_ = -1;
};

class NominalWindow {
 public:
  NominalWindow(Frame& frame, NominalModel& model)
      : frame_(frame), model_(model), page_(frame.add_page()) {
    frame.set_title(model.text(kHeading));
    add_head();
    for (int field = 0; field < kNominalFields; ++field)
      add_label(page_, {kMargin + field * kFieldWidth, 76, kFieldWidth, 22},
                model.text(kColumnCaptions + field), kFont14, true);
    for (int group = 0, y = 100; group < kNominalGroups; ++group) y = add_group(group, y);
    more_rows_ = add_label(page_, {kMargin, kPageHeight - 24, 750, 22}, "", kFont12);
    frame.show_page(0);
    frame.add_tool(Tool::kCancel, [this] {
      if (may_leave(false)) end_plain_program(0);
    });
    frame.add_help_file("/u/qt7/doc/Nomalign");
    frame.add_tool(Tool::kPrint, [this] {
      if (!print_text("/u/tmp/tmpa321P", model_.printout(), 3, true)) tell(message(kNotPrinted));
    });
  }

  void allow_saving() {
    frame_.add_tool(Tool::kSave, [this] { show(model_.save()); });
    frame_.add_tool(Tool::kOk, [this] {
      const bool saves = !model_.name.empty();
      if (may_leave(saves) && (!saves || show(model_.save()))) end_plain_program(0);
    });
  }

  void load(const std::string& name) {
    model_.name = name;
    const bool stays = model_.load_loses_values() && !ask(model_.text(kReplaceTyped));
    if (stays) model_.take_name_back();
    show(stays ? "" : model_.load());
    tried_ = model_.name;
  }

 private:
  Widget add_value(const std::string& name, Area area, std::string& text) {
    return fields_.emplace_back(add_field(page_, name, area, text, kLongestValue), &text).first;
  }

  void add_head() {
    const auto area = [](int column, int y) {
      return Area{kMargin + column * kItemWidth, y, kItemWidth - 5, kHeight};
    };
    add_text_button(page_, "file", area(0, 10), model_.text(kFileCaption),
                    [this] { list_.open(); });
    add_text_button(page_, "units", area(1, 10), model_.text(kFileCaption + 1),
                    [this] { model_.next_unit(), show(""); });
    for (const int column : {2, 3})
      add_label(page_, area(column, 10), model_.text(kFileCaption + column));
    Widget name = add_value("name", area(0, 10 + kLine), model_.name);
    for (int item = kUnitItem; item < kAxisItem; ++item)
      add_value("item" + std::to_string(item), area(item, 10 + kLine), model_.items[item]);
    on_callback(name, XmNactivateCallback, [this](void*) { load(model_.name); });
    on_leaving(name, [this] {
      if (model_.name != tried_ && !msge_is()) load(model_.name);
    });
  }

  // Gives where the next group begins.
  int add_group(int group, int y) {
    const std::string number = std::to_string(group);
    add_label(page_, {kMargin, y, 4 * kFieldWidth, kHeight}, model_.text(kGroupCaptions + group));
    add_text_button(page_, "Atog" + number,
                    {kMargin + 5 * kFieldWidth, y, kFieldWidth - 3, kHeight}, "X  Y  Z",
                    [this, group] { model_.next_axis(group), show(""); });
    add_value("axis" + number, {kMargin + 6 * kFieldWidth, y, kFieldWidth - 3, kHeight},
              model_.items[kAxisItem + group]);
    for (int row = 0; row < NominalModel::kRowsShown[group]; ++row) {
      y += kLine;
      for (int field = 0; field < kNominalFields; ++field)
        add_value("field" + number + std::to_string(row) + std::to_string(field),
                  {kMargin + field * kFieldWidth, y, kFieldWidth - 3, kHeight},
                  model_.rows[group][row][field]);
    }
    return y + kLine + 10;
  }

  // The fields as the model has them now, and what went wrong. True when nothing did.
  bool show(const std::string& fault) {
    for (const auto& [field, text] : fields_)
      if (text_value(field) != *text) show_in_field(field, *text);
    if (model_.name.empty()) tried_.clear();
    const int hidden = model_.hidden_rows();
    show_fitted(more_rows_, hidden ? model_.text(kMoreRows) + ' ' + std::to_string(hidden) : "",
                kFont12);
    return fault.empty() || (tell(fault), false);
  }

  bool may_leave(bool saves) const {
    return ask(model_.text(kLeave) + '\n' + model_.text(saves ? kWillBeSaved : kWontBeSaved));
  }

  Frame& frame_;
  NominalModel& model_;
  Widget page_, more_rows_ = nullptr;
  std::vector<std::pair<Widget, std::string*>> fields_;
  std::string tried_;  // the name that was last looked for
  FileList list_{model_.text(kChooseFile), [this](const std::string& name) { load(name); }};
};

int edit_nominals(int argc, char** argv) {
  const int language = InitConfigure() == 0 ? IntConf(setting::kLanguage) : 0;
  if (OpenDb()) return std::fputs("nomalign: OpenDb() error - exiting ! ! !\n", stderr), 0;
  NominalModel model;
  const std::string fault = model.load_texts(language), name = argc > 1 ? argv[1] : "";
  argc = 1;  // a name isn't an option of the toolkit, whatever it begins with
  Frame frame(argc, argv, "nomalign", kTitleLine);
  if (!fault.empty()) return frame.give_up(fault);
  NominalWindow window(frame, model);
  show_plain_program();
  window.load(name);
  PasswordInit("nomalign", language);
  bool granted = false;
  while (!(granted = Password(right::kEditNominals)) && ask(model.text(kAskPasswordAgain))) {
  }
  if (granted) window.allow_saving();
  return frame.run();
}

}  // namespace
}  // namespace qt7::editor

int main(int argc, char** argv) { return qt7::editor::edit_nominals(argc, argv); }
