#include "qt7/screens/macro/pages.h"

#include <Xm/XmAll.h>

#include <array>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/frame/command_hints.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

constexpr int kSlots = 12, kColumns = 4, kIconSize = 106, kLabelHeight = 38;

constexpr WidgetRow kParts[] = {
    {"", "MainWindow", kFrame},
    {"pagePAGE", "MainWindow", kFrame},
    {"pageCMDS", "IconToolbar", kFrame},
    {"pageCMDS.pageMENU", "IconCurrPage", kAction},
    {"pageCMDS.pageTITLE", "LabelCurrPage", kPlain},
    {"pageCMDS.pageESC", "IconPrevPage", kNo, "ESC.ICN", 1215},
    {"pageCMDS.pageINSERT", "BlockInsert", {kBlack, kYellow}, "BLOCKMOVER_INSERT.ICN", 623},
};

struct Slot {
  Widget icon = nullptr, label = nullptr;
};
using Path = std::vector<PageButton>;  // the menu's page, and perhaps one opened from it

struct Pages {
  Form form;
  std::array<Slot, kSlots> slots;
  std::vector<PageButton> buttons;
  Path path_a, path_b;
  std::string name;  // of the page shown
  bool on = true, busy = false;
};
Pages pages;

Path& current_path() { return MN_by_name ? pages.path_a : pages.path_b; }

// The picture stays in the cache, so that a page keeps its own when the next one fails.
Pixmap picture_of(const PageButton& button) {
  int width = 0, height = 0;
  return CachCodePixmap(button.picture, button.letter, kIconButton, width, height);
}

int page_load(const PageButton& page) {
  std::vector<PageButton> buttons;
  if (const int error = page_load_MENUB(page, kSlots, buttons)) return error;
  for (const PageButton& button : buttons)
    if (!picture_of(button)) return failed_in(button.picture, kErrIcon);
  pages.buttons = std::move(buttons);
  pages.name = page.name;
  return kOk;
}

void page_manage() {
  for (std::size_t i = 0; i < kSlots; ++i) {
    const auto [icon, label] = pages.slots[i];
    const bool used = i < pages.buttons.size();
    if (used) {
      UseCachCodePixmapFGBG(icon, picture_of(pages.buttons[i]), 0);
      show_fitted(label, pages.buttons[i].label, kFont14);
    }
    manage(icon, used);
    manage(label, used);
  }
}

void open(Path path) {
  const BusyScope busy("page_activate");
  if (const int error = page_load(path.back())) return void(show_error(error));
  page_manage();
  LabelSetStringVertical(pages.form["pageTITLE"], path.back().label);
  Widget picture = pages.form["pageMENU"];
  manage(picture, false);  // a label that keeps its size doesn't draw a new picture by itself
  SetPixmapFGBG(picture, "IconCurrPage", path.front().picture, kIconButton, kWhite, kBlue);
  manage(picture, true);
  manage(pages.form["pageESC"], MN_by_name || path.size() > 1);
  current_path() = std::move(path);
  p_up(pages.form.widget());
  // Inspection tools and test operators see which page it is.
  if (const Window title = XtWindow(pages.form["pageTITLE"]))
    XStoreName(toolkit().display, title, pages.name.c_str());
}

void guarded(const std::function<void()>& action) {
  if (!pages_act() || std::exchange(pages.busy, true)) return;
  action();
  pages.busy = false;
}

void page_ok(std::size_t slot) {
  if (slot >= pages.buttons.size() || current_path().empty()) return;
  const PageButton button = pages.buttons[slot];
  button.kind == PageButton::kMacro ? void(macrob_activate(button.name))
                                    : open({current_path().front(), button});
}

void page_esc() {
  Path& path = current_path();
  if (path.size() > 1) return open({path.front()});
  if (!MN_by_name) return;
  path.clear();
  p_down("page_esc");
}

void page_arm(std::size_t slot) {
  if (slot >= pages.buttons.size()) return;
  const PageButton& button = pages.buttons[slot];
  arm_llf_hint(cmd::kMacro, button.kind == PageButton::kPage ? op::kMacroPage : op::kMacroFile,
               button.hint);
}

Widget make_slot_button(const char* name, int slot) {
  Widget button = XtVaCreateWidget(format_text("%s%d", name, slot).c_str(), xmPushButtonWidgetClass,
                                   pages.form["pagePAGE"], XmNrecomputeSize, False, XmNtraversalOn,
                                   False, XmNhighlightThickness, 0, XmNmarginWidth, 0,
                                   XmNmarginHeight, 0, XmNtopAttachment, XmATTACH_POSITION,
                                   XmNtopPosition, slot / kColumns * 33 + 1, nullptr);
  name_window(button);
  on_press(button, [slot] { guarded([slot] { page_ok(slot); }); });
  on_pointer_entry(button, [slot] { page_arm(slot); });
  return button;
}

void pagebutton_create(int slot) {
  const int left = slot % kColumns * 25, size = scaled(kIconSize + 4);
  const auto [icon, label] =
      pages.slots[slot] = {make_slot_button("pageICON", slot), make_slot_button("pageLABEL", slot)};
  XtVaSetValues(icon, XmNwidth, size, XmNheight, size, XmNleftAttachment, XmATTACH_POSITION,
                XmNleftPosition, left + 12, XmNleftOffset, -size / 2, nullptr);
  XtVaSetValues(label, XmNheight, scaled(kLabelHeight), XmNshadowThickness, 0, XmNtopOffset,
                size + scaled(2), XmNleftAttachment, XmATTACH_POSITION, XmNleftPosition, left,
                XmNrightAttachment, XmATTACH_POSITION, XmNrightPosition, left + 24, nullptr);
  SetLabelFGBG(label, "LargeIconLabels", kAddLabel, kBlack, kGray);
}

}  // namespace

void page_create() {
  pages = {};
  pages.form = Form(main_part("pageFORM"), kParts);
  LabelSetStringVertical(pages.form["pageTITLE"], "QT7");
  on_press(pages.form["pageESC"], [] { guarded(page_esc); });
  for (int slot = 0; slot < kSlots; ++slot) pagebutton_create(slot);
}

void page1_activate(const PageButton& page) { open({page}); }

bool restore_page() {
  if (!current_path().empty()) open(current_path());
  return !current_path().empty();
}

void SetPageOn(bool on) { pages.on = on; }
// A program that is being appended to shows them before its own screen covers them.
bool pages_act() { return pages.on && learning() && !m_is('\0'); }
std::string_view CpyPageName() { return pages.name; }

}  // namespace qt7
