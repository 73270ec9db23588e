#include "qt7/gui/editor/frame.h"

#include <Xm/Xm.h>

#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/editor/printing.h"
#include "qt7/gui/toolkit/help/text_viewer.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7::editor {
namespace {

constexpr int kBarHeight = 45, kTitleHeight = 30, kToolbarHeight = 46, kToolWidth = 64;
constexpr int kPageTop = kBarHeight + kTitleHeight, kToolbarTop = kPageTop + kPageHeight;
static_assert(kToolbarTop + kToolbarHeight <= kLayoutHeight - kFrameHeight, "it is cut");

// In the order of Tool.
constexpr struct {
  int x;
  const char *color_class, *icon;
  Message tip;
} kTools[] = {{15, "BigEscape", "CANCEL.QYD", kCancelTip},
              {95, "BigHelp", "HELP.QYD", kHelpTip},
              {225, "BigTopOfFile", "TOPOFILE.QYD", kFirstPageTip},
              {305, "BigPageUp", "PAGE_UP.QYD", kPageUpTip},
              {400, "BigPageDown", "PAGE_DOWN.QYD", kPageDownTip},
              {480, "BigBotOfFile", "BOTOFILE.QYD", kLastPageTip},
              {515, "BigSave", "FBACKUP.QYD", kSaveTip},
              {595, "BigPrinter", "PRINTER.QYD", kPrintTip},
              {675, "BigOK", "OK.QYD", kOkTip}};

void show_file(const std::string& path, const std::string& title) {
  static Widget viewer = nullptr;
  viewer = make_text_viewer({.path = path,
                             .title = title + ": " + path,
                             .print =
                                 [](const std::string& copy) {
                                   if (!print_file(copy, 0, true)) tell(message(kNotPrinted));
                                 },
                             .answered = [](bool) { widget_pop(viewer), close_text_viewer(); }});
  if (!viewer) return tell(message(kUnreadable, path));
  widget_push(viewer, window_cursor(kHandCursor), 10, 10);
  focus_text_viewer();
}

}  // namespace

bool ShowMessage(std::string_view text, bool is_error) {
  if (msge_is()) return false;
  return (is_error ? msge_ok("", text) : msgb_esc_ok("", text)) == kAnswerOk;
}

Frame::Frame(int& argc, char** argv, const std::string& program, int title_line,
             const char* help_index)
    : form_name_(upper(program)), window_title_(GetTitleDesc(title_line)) {
  form_ = start_plain_program(argc, argv,
                              {.name = form_name_.c_str(),
                               .title = window_title_,
                               .width = kWidth,
                               .height = kToolbarTop + kToolbarHeight,
                               .help_index = help_index});
  set_message_title(program + " message");
  if (!help_index) manage(XtNameToWidget(toolkit().toplevel, "*msgeHELP"), false);
  bar_ = add_form(form_, "bar", {0, 0, kWidth, kBarHeight}, "SysconfedMainMenuBar");
  Widget logo =
      add_picture_button(bar_, "logo", {537, 3, 218, 39}, "SysconfedTKLogo", "LOGO.ICN", "", [] {});
  XtVaSetValues(logo, XmNtraversalOn, False, XmNshadowThickness, 0, nullptr);
  title_ =
      add_label(form_, {0, kBarHeight, kWidth, kTitleHeight}, "", kFont18, true, "ArgScreenTitle");
  toolbar_ =
      add_form(form_, "toolbar", {0, kToolbarTop, kWidth, kToolbarHeight}, "SysconfedToolbar");
  manage(bar_, true);
  manage(toolbar_, true);
}

void Frame::add_page_button(std::string_view color_class, std::string_view icon,
                            std::string_view tip, Action action) {
  const Area area = {15 + 55 * page_buttons_, 0, kBarHeight, kBarHeight};
  const std::string name = "page" + std::to_string(++page_buttons_);
  add_picture_button(bar_, name.c_str(), area, color_class, icon, tip, std::move(action));
}

Widget Frame::add_tool(Tool tool, Action action) {
  const auto& row = kTools[static_cast<int>(tool)];
  return add_picture_button(toolbar_, row.color_class, {row.x, 2, kToolWidth, kToolbarHeight - 4},
                            row.color_class, row.icon, message(row.tip), std::move(action));
}

void Frame::add_help_file(const std::string& path) {
  add_tool(Tool::kHelp, [this, path] { show_file(path, window_title_); });
}

void Frame::add_ways_out(bool read_only, std::function<bool()> save) {
  add_tool(Tool::kCancel, [] {
    if (ask(message(kLeaveUnsaved))) end_plain_program(0);
  });
  if (read_only) return;
  add_tool(Tool::kOk, [save] {
    if (ask(message(kSaveAndLeave)) && save()) end_plain_program(0);
  });
}

Widget Frame::add_page() {
  const std::string name = "board" + std::to_string(pages_.size());
  return pages_.emplace_back(
      add_form(form_, name.c_str(), {0, kPageTop, kWidth, kPageHeight}, "SysconfedMainWindow"));
}

void Frame::show_page(int page) {
  if (page == page_ || page < 0 || page >= pages()) return;
  if (page_ >= 0) manage(pages_[page_], false);
  manage(pages_[page_ = page], true);
}

void Frame::set_title(std::string_view text) { show_fitted(title_, text, kFont18); }

int Frame::run(const std::string& warning) {
  show_plain_program();
  XSync(toolkit().display, False);
  GrabTheFocus(form_);  // from the shell, which waits behind it
  if (!warning.empty()) tell(warning);
  run_plain_program();
  return 0;
}

int Frame::give_up(const std::string& reason) {
  std::fprintf(stderr, "%s\n", reason.c_str());
  show_plain_program();
  tell(reason);
  return 0;
}

bool save_file(const std::string& path, bool was_unreadable, const std::function<bool()>& write) {
  if (was_unreadable && !ask(message(kSaveOverUnreadable, path))) return false;
  return write() || (tell(message(kCannotWrite, path)), false);
}

void print_or_tell(const std::string& path, std::string_view text) {
  if (!print_text(path, text)) tell(message(kNotPrinted));
}

}  // namespace qt7::editor
