#include "qt7/gui/toolkit/motif/interface_files.h"

#include <Mrm/MrmPublic.h>
#include <Xm/Protocols.h>
#include <Xm/XmAll.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "qt7/foundation/config.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/fonts_locale.h"
#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {
namespace {

// For the parts that no class colours: dialogs that the toolkit builds itself.
constexpr const char* kFallbacks[] = {"*fontList: -adobe-courier-bold-r-normal--14-*-iso8859-1",
                                      "*background: LightGray",
                                      "*foreground: Black",
                                      "*shadowThickness: 1",
                                      "*highlightThickness: 1",
                                      "*XmForm.shadowThickness: 0",
                                      nullptr};

MrmHierarchy hierarchy = nullptr;

long number(const void* pointer) { return reinterpret_cast<long>(pointer); }

int open_files(std::span<const std::string> files, std::span<const InterfaceCallback> callbacks) {
  std::vector<std::string> on_disk;
  for (const std::string& file : files) on_disk.push_back(real_path(file));
  std::vector<char*> names;
  for (std::string& name : on_disk) names.push_back(name.data());
  if (MrmOpenHierarchyPerDisplay(toolkit().display, static_cast<MrmCount>(names.size()),
                                 names.data(), nullptr, &hierarchy) != MrmSUCCESS)
    return kErrInterface;
  std::vector<MRMRegisterArg> routines;
  for (const InterfaceCallback& callback : callbacks)
    routines.push_back(
        {const_cast<char*>(callback.name), reinterpret_cast<XtPointer>(callback.routine)});
  return MrmRegisterNames(routines.data(), static_cast<MrmCount>(routines.size())) == MrmSUCCESS
             ? kOk
             : kErrInterface;
}

void explain_close(Widget shell, XtPointer, XtPointer) {
  std::printf(
      "\n%sDo not use the Windows title bar 'close' ('X') to close a window. \n"
      " Use the appropriate original QT7 button instead.\n",
      shell == toolkit().toplevel ? " " : "");
  std::fflush(stdout);
}

}  // namespace

Toolkit& toolkit() {
  static Toolkit shared;
  return shared;
}

std::vector<std::string> uidFullPath(std::span<const char* const> names) {
  std::vector<std::string> paths;
  for (const char* name : names) paths.push_back(std::string("/u/qt7/xeq/") + name);
  return paths;
}

int open_interface(int& argc, char** argv, std::span<const std::string> files,
                   std::span<const InterfaceCallback> callbacks) {
  MrmInitialize();
  Toolkit& shared = toolkit();
  // Icons that the interface files name are looked for in the operator's folder first.
  const std::string icons =
      real_path("/u/qt7/usr_data/icon/") + "%B:" + real_path("/u/qt7/def_data/icon/") + "%B";
  setenv("XBMLANGPATH", icons.c_str(), 1);
  shared.toplevel = XtAppInitialize(&shared.context, argv[0], nullptr, 0, &argc, argv,
                                    const_cast<char**>(kFallbacks), nullptr, 0);
  SetLocaleEnvironment();
  shared.display = XtDisplay(shared.toplevel);
  if (const int result = open_files(files, callbacks)) return result;
  InitConfigure();
  shared.language = IntConf(0);
  Screen* screen = DefaultScreenOfDisplay(shared.display);
  shared.colormap = DefaultColormapOfScreen(screen);
  return kOk;
}

void size_main_window(int width, int height) {
  // The lowest buttons stay in view when a window manager adds its frame.
  constexpr int kFrameWidth = 8, kFrameHeight = 64;
  Screen* screen = XtScreen(toolkit().toplevel);
  XWindowAttributes root;
  const bool framed = XGetWindowAttributes(toolkit().display, RootWindowOfScreen(screen), &root) &&
                      (root.all_event_masks & SubstructureRedirectMask);
  const int most_width = WidthOfScreen(screen) - (framed ? kFrameWidth : 0);
  const int most_height = HeightOfScreen(screen) - (framed ? kFrameHeight : 0);
  XtVaSetValues(toolkit().toplevel, XmNwidth, width ? std::min(width, most_width) : most_width,
                XmNheight, height ? std::min(height, most_height) : most_height, nullptr);
}

int mrm_init(int& argc, char** argv, std::span<const std::string> files,
             std::span<const InterfaceCallback> callbacks) {
  if (const int error = open_interface(argc, argv, files, callbacks)) return error;
  Toolkit& shared = toolkit();
  XtVaSetValues(shared.toplevel, XmNtitle, GetTitleDesc(1).c_str(), nullptr);
  size_main_window(1280, 1024);
  shared.mainwin = fetch_needed(shared.toplevel, "mainwin");
  XtManageChild(shared.mainwin);
  return kOk;
}

int mrm_FetchWidget(Widget parent, const char* name, Widget& fetched) {
  const char* self = "mrm_FetchWidget";
  lprintf(trace::kLevel, "%s: Enter - top = %ld; name = %s\n", self, number(parent), name);
  MrmType type;
  fetched = nullptr;
  const int result =
      static_cast<int>(MrmFetchWidget(hierarchy, const_cast<char*>(name), parent, &fetched, &type));
  if (result == MrmSUCCESS) {
    lprintf(trace::kLevel, "%s: widgetptr = %ld; class = %d\n", self, number(fetched), type);
  } else {
    fetched = nullptr;
    lprintf(trace::kLevel, "%s: Could not find %s in parent %ld; rc = %d\n", self, name,
            number(parent), result);
  }
  return result;
}

int mrm_FetchLiteral(const char* name, std::string& value) {
  const char* self = "mrm_FetchLiteral";
  XtPointer text = nullptr;
  MrmCode type = 0;
  value.clear();
  const int result = static_cast<int>(
      MrmFetchLiteral(hierarchy, const_cast<char*>(name), toolkit().display, &text, &type));
  if (result == MrmSUCCESS) {
    lprintf(trace::kLevel, "%s: pptr = %ld; type = %d\n", self, number(text), type);
    if (type == MrmRtypeChar8 && text) value = static_cast<const char*>(text);
  } else {
    lprintf(trace::kLevel, "%s: Could not find %s in parent %d; RetVal = %d\n", self, name, 0,
            result);
  }
  return result;
}

int mrm_FetchLiteralWidget(Widget parent, const char* literal, Widget& fetched) {
  std::string name;
  fetched = nullptr;
  const int result = mrm_FetchLiteral(literal, name);
  return result == MrmSUCCESS ? mrm_FetchWidget(parent, name.c_str(), fetched) : result;
}

int mrm_LiteralToWidget(Widget parent, const char* literal, Widget& found) {
  std::string name;
  found = nullptr;
  const int result = mrm_FetchLiteral(literal, name);
  if (result != MrmSUCCESS) return result;
  found = XtNameToWidget(parent, name.c_str());
  return found ? MrmSUCCESS : MrmNOT_FOUND;
}

int mrm_FetchColor(const char* name, Pixel& color) {
  return static_cast<int>(MrmFetchColorLiteral(hierarchy, const_cast<char*>(name),
                                               toolkit().display, toolkit().colormap, &color));
}

int mrm_FetchIcon(const char* name, Pixel foreground, Pixel background, Pixmap& icon) {
  const int result = static_cast<int>(MrmFetchIconLiteral(
      hierarchy, const_cast<char*>(name), DefaultScreenOfDisplay(toolkit().display),
      toolkit().display, foreground, background, &icon));
  if (result != MrmSUCCESS) icon = 0;
  return result;
}

void end_for_want_of(std::string_view name, int code) {
  the_toolkit_host().end_with_error(name, code);
  std::abort();
}

Widget need_widget(Widget parent, const char* path) {
  if (Widget found = XtNameToWidget(parent, path)) return found;
  end_for_want_of(path, kErrInterface);
}

Widget fetch_needed(Widget parent, const char* name) {
  Widget fetched;
  if (mrm_FetchWidget(parent, name, fetched) != MrmSUCCESS) end_for_want_of(name, kErrInterface);
  return fetched;
}

Widget make_popup_shell(const char* name, std::string_view title) {
  Widget shell = XtVaCreatePopupShell(name, transientShellWidgetClass, toolkit().toplevel, XmNtitle,
                                      std::string(title).c_str(), XmNallowShellResize, True,
                                      XmNborderWidth, 2, nullptr);
  refuse_close_request(shell);
  return shell;
}

void refuse_close_request(Widget shell) {
  XtVaSetValues(shell, XmNdeleteResponse, XmDO_NOTHING, nullptr);
  const Atom close = XInternAtom(XtDisplay(shell), "WM_DELETE_WINDOW", False);
  XmAddWMProtocolCallback(shell, close, explain_close, nullptr);
}

void UpdateQT7TitleBar(std::string_view text) {
  if (!toolkit().toplevel) return;
  const std::string title = GetTitleDesc(1) + " " + std::string(text);
  XtVaSetValues(toolkit().toplevel, XmNtitle, title.c_str(), nullptr);
}

}  // namespace qt7
