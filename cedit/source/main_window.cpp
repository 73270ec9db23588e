// The editor's window: menus and zoom buttons above the two panes.
#include <span>

#include "cedit/source/contour_files.h"
#include "cedit/source/dialog.h"
#include "cedit/source/editor.h"
#include "cedit/source/texts.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/plain_program.h"

// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7::cedit {
namespace {

constexpr int kBarHeight = 54, kButtonHeight = 46;

struct Entry {
  const char* name;
  int caption;
  void (*action)();
};
constexpr Entry kFileEntries[] = {{"fileNew", line::kNew, fileNew},
                                  {"fileOpen", line::kOpen, fileOpen},
                                  {"fileSave", line::kSave, fileSave},
                                  {"fileSaveAs", line::kSaveAs, SaveAsCallback},
                                  {"fileExit", line::kExit, [] { end_plain_program(0); }}};
constexpr Entry kEditEntries[] = {{"editDelete", line::kDelete, deleteCallback},
                                  {"editInsert", line::kInsert, insertCallback}};
constexpr Entry kPlaneEntries[] = {{"XYPL", line::kPlaneEntry, [] { refplnCallback("XY"); }},
                                   {"YZPL", line::kPlaneEntry + 1, [] { refplnCallback("YZ"); }},
                                   {"ZXPL", line::kPlaneEntry + 2, [] { refplnCallback("ZX"); }}};
constexpr Entry kConfigEntries[] = {{"configDisplay", line::kConfigDisplay, configDisplayCallback},
                                    {"configContour", line::kConfigContour, configContourCallback}};

struct Menu {
  const char *name, *pulldown, *icon;
  int caption;
  std::span<const Entry> entries;
};
constexpr Menu kMenus[] = {
    {"File", "filePulldown", "MENU1.ICN", line::kFileMenu, kFileEntries},
    {"Edit", "editPulldown", "EDIT.ICN", line::kEditMenu, kEditEntries},
    {"Refpln", "refplnPulldown", "COORDSYS.ICN", line::kPlaneMenu, kPlaneEntries},
    {"Config", "configPulldown", "CONFIG.ICN", line::kConfigMenu, kConfigEntries}};

void place_at_right(Widget button, int from_right, int width) {
  place(button, unscaled(usable_width()) - from_right, 4, width, kButtonHeight);
}

struct MainWindow {
  Widget menu_bar = nullptr, zoom_toggle = nullptr;
  bool zooming = false;
} window;

void create_menu(const Menu& menu) {
  Widget pulldown =
      XmCreatePulldownMenu(window.menu_bar, const_cast<char*>(menu.pulldown), nullptr, 0);
  SetLabelFGBG(pulldown, "MainWindow", kForgetLabel, kBlack, kGray);
  for (const Entry& entry : menu.entries) {
    Widget button = XtVaCreateManagedWidget(entry.name, xmPushButtonWidgetClass, pulldown,
                                            XmNrenderTable, medium_font(), XmNmarginHeight,
                                            scaled(8), XmNmarginWidth, scaled(12), nullptr);
    LabelSetString(button, lang_line(entry.caption));
    SetLabelFGBG(button, "MainWindow", kForgetLabel, kBlack, kGray);
    name_window(button);
    // Not from within the menu, which still holds the pointer.
    on_press(button, [action = entry.action] { AddCall("menu", action); });
  }
  Widget cascade =
      XtVaCreateManagedWidget(menu.name, xmCascadeButtonWidgetClass, window.menu_bar, XmNsubMenuId,
                              pulldown, XmNrenderTable, medium_font(), XmNmarginHeight, 0, nullptr);
  set_caption(cascade, lang_line(menu.caption));
  SetPixmapFGBG(cascade, "MainMenuBar", menu.icon, kIconButton, kBlack, kGray);
  name_window(cascade);
}

void set_zooming(bool on) {
  window.zooming = on;
  SetPixmapFGBG(window.zoom_toggle, on ? "Escape" : "MainIconPB", "MAGNIFY.ICN", kIconButton,
                kWhite, on ? kRed : kBlue);
  set_zoom_picking(on);
}

void zoom_init(Widget form) {
  window.zoom_toggle =
      make_button(form, "zoomToggle", "MainIconPB", "MAGNIFY.ICN", lang_line(line::kZoom));
  place_at_right(window.zoom_toggle, 315, 110);
  on_press(window.zoom_toggle, [] { set_zooming(!window.zooming); });
  Widget unzoom =
      make_button(form, "unzoomButton", "MainIconPB", "UNMAG.ICN", lang_line(line::kUnzoom));
  place_at_right(unzoom, 201, 94);
  on_press(unzoom, [] { set_zooming(false); });
}

void create_help_and_logo(Widget form) {
  Widget help = XtVaCreateManagedWidget("helpButton", xmPushButtonWidgetClass, form, nullptr);
  SetPixmapFGBG(help, "Help", "HELP.ICN", kIconButton, kWhite, kBlue);
  set_tool_tip(help, lang_line(line::kHelp));
  place_at_right(help, 101, kButtonHeight);
  Widget logo = make_label(form, "logo", lang_line(line::kLogo), "TKLogo", large_font());
  XtVaSetValues(logo, XmNalignment, XmALIGNMENT_CENTER, nullptr);
  SetPixmapFGBG(logo, "TKLogo", "TK.ICN", kIconButton, kWhite, kBlue);
  place_at_right(logo, 50, kButtonHeight);
}

}  // namespace

void create_main_window(Widget form) {
  SetLabelFGBG(form, "MainMenuBar", kForgetLabel, kBlack, kGray);
  window.menu_bar = XmCreateMenuBar(form, const_cast<char*>("mainMenubar"), nullptr, 0);
  XtVaSetValues(window.menu_bar, XmNshadowThickness, 0, nullptr);
  SetLabelFGBG(window.menu_bar, "MainMenuBar", kForgetLabel, kBlack, kGray);
  for (const Menu& menu : kMenus) create_menu(menu);
  place(window.menu_bar, 0, 2, 0, 0);
  XtManageChild(window.menu_bar);
  zoom_init(form);
  create_help_and_logo(form);

  Widget panes = XtVaCreateWidget(
      "panedWindow", xmPanedWindowWidgetClass, form, XmNtopAttachment, XmATTACH_FORM, XmNtopOffset,
      scaled(kBarHeight), XmNleftAttachment, XmATTACH_FORM, XmNrightAttachment, XmATTACH_FORM,
      XmNbottomAttachment, XmATTACH_FORM, XmNmarginWidth, 0, XmNmarginHeight, 0, XmNsashWidth,
      scaled(50), XmNsashHeight, scaled(14), XmNspacing, scaled(14), XmNsashIndent, -scaled(30),
      nullptr);
  SetLabelFGBG(panes, "MainMenuBar", kForgetLabel, kBlack, kGray);
  create_da(panes);
  create_numeric(panes);
  XtManageChild(panes);
}

void SetState(bool loaded) {
  const bool saves = loaded && !editor().read_only;
  const std::pair<const char*, bool> entries[] = {
      {"*fileNew", loaded}, {"*fileOpen", !loaded}, {"*fileSave", saves}, {"*fileSaveAs", saves}};
  for (const auto& [name, usable] : entries)
    XtSetSensitive(XtNameToWidget(window.menu_bar, name), usable);
  const std::string title =
      lang_line(line::kTitle) + (loaded ? " : " + shown_path(editor().curr_cont_file) : "");
  XtVaSetValues(toolkit().toplevel, XmNtitle, title.c_str(), nullptr);
}

}  // namespace qt7::cedit
