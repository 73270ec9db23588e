// Opening, saving and closing a scan.
#include <cerrno>
#include <filesystem>

#include "cedit/source/contour_files.h"
#include "cedit/source/dialog.h"
#include "cedit/source/editor.h"
#include "cedit/source/texts.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"

// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7::cedit {
namespace {

constexpr int kReplaceChanged = 1539;

bool refuse_file(int message, const std::string& path, const std::string& why = {}) {
  contourpad_err(lang_line(message) + "\n" + shown_path(path) + why);
  return false;
}

ScanFault load(const std::string& path, int loading_line) {
  const BusyScope busy("load");
  Dialog message("loadingShell", "loadingDialog", lang_line(line::kTitle));
  message.add_message(lang_line(loading_line));
  message.show();
  return editor().contour.BuildFile(path);
}

bool save_contour(const std::string& path) {
  int error = 0;
  {
    const BusyScope busy("save");
    errno = EIO;
    if (replace_file(path, editor().contour.WriteContour())) error = errno;
  }
  if (error) return refuse_file(line::kNotSaved, path, " : " + error_text(error));
  if (path == editor().curr_cont_file) editor().file_time_ns = file_time_ns(path);
  return true;
}

bool can_save() {
  if (editor().read_only) return false;
  if (editor().contour.total_points() == 0) contourpad_err(lang_line(line::kNoPoints));
  return editor().contour.total_points() > 0;
}

// Of the editor's own file it asks only when another program has written it meanwhile.
bool may_replace(const std::string& path) {
  const bool own = path == editor().curr_cont_file;
  if (!file_exists(path) || (own && file_time_ns(path) == editor().file_time_ns)) return true;
  Dialog question("replaceShell", "replaceQuery", lang_line(own ? line::kSave : line::kSaveAs));
  question.add_message(shown_path(path) + "\n" +
                       (own ? GetTextPtr(kText20, kReplaceChanged) : lang_line(line::kReplace)));
  return question.ask([] { return true; }, Dialog::kOfferEscape);
}

void dress(Widget part) {
  const bool paper = XmIsList(part) || XmIsTextField(part);
  if (!XmIsGadget(part))
    SetLabelFGBG(part,
                 XmIsScrollBar(part) ? "SBHelp"
                 : paper             ? "KeyinField"
                                     : "MessageBG",
                 kForgetLabel, kBlack, kGray);
  if (XtIsComposite(part))
    for (Widget child : p_GetChildren(part)) dress(child);
}

Widget make_file_box(Dialog& dialog) {
  Widget box = XtVaCreateWidget("fsb", xmFileSelectionBoxWidgetClass, dialog.form(),
                                XmNlabelRenderTable, medium_font(), XmNtextRenderTable,
                                number_font(), XmNresizePolicy, XmRESIZE_NONE, XmNfileFilterStyle,
                                XmFILTER_HIDDEN_FILES, XmNpathMode, XmPATH_MODE_RELATIVE, nullptr);
  const std::pair<const char*, int> captions[] = {{XmNdirListLabelString, line::kDirectories},
                                                  {XmNfileListLabelString, line::kFiles},
                                                  {XmNdirTextLabelString, line::kFilter},
                                                  {XmNselectionLabelString, line::kSelection}};
  for (const auto& [resource, caption] : captions)
    XtVaSetValues(box, resource, xms_OneString(lang_line(caption)), nullptr);
  XtVaSetValues(box, XmNdirectory, xms_OneString(editor().curr_cont_path), nullptr);
  // The dialog has the buttons, and a scan's name has no pattern.
  for (const char* name :
       {"OK", "Apply", "Cancel", "Help", "Separator", "FilterLabel", "FilterText"})
    if (Widget part = XtNameToWidget(box, name)) XtUnmanageChild(part);
  dress(box);
  Widget name = XtNameToWidget(box, "Text");
  name_window(name);
  dialog.focus_on(name);
  XtAddCallback(
      box, XmNokCallback, [](Widget, void* to, void*) { static_cast<Dialog*>(to)->press_accept(); },
      &dialog);
  XtManageChild(box);
  return box;
}

// A directory is entered, and the box stays.
bool fsbOk(Widget box) {
  const auto field = [&](const char* name) {
    char* text = XmTextFieldGetString(XtNameToWidget(box, name));
    const std::string value(StripTrailing(text));
    XtFree(text);
    return value;
  };
  const std::string path =
      path_on_disk((std::filesystem::path(field("DirText")) / field("Text")).string());
  std::error_code missing;
  if (!std::filesystem::is_directory(path, missing)) return OpenScanFile(path, line::kLoading);
  XtVaSetValues(box, XmNdirectory, xms_OneString(path), nullptr);
  return false;
}

}  // namespace

bool OpenScanFile(const std::string& path, int loading_line) {
  if (!is_in_contour_directory(path)) return refuse_file(line::kNotInPart, path);
  const int64_t time_ns = file_time_ns(path);
  if (const ScanFault fault = load(path, loading_line)) {
    const std::string place = format_text(", %s %d", lang_line(line::kLine).c_str(), fault.line);
    return refuse_file(line::kNotOpened, path,
                       (fault.line ? place : "") + ":\n" + GetError(fault.error));
  }
  editor().curr_cont_file = path;
  editor().file_time_ns = time_ns;
  editor().curr_cont_path = directory_of(path);
  SetState(true);
  show_from(0);
  return true;
}

void fileNew() {
  Dialog question("queryShell", "Query", lang_line(line::kNewTitle));
  question.add_message(lang_line(line::kNewQuestion));
  if (!question.ask()) return;
  editor().contour = {};
  SetState(false);
  show_from(0);
}

void fileOpen() {
  constexpr int kWidth = 640, kHeight = 400;
  Dialog dialog("fsbShell", "fsbForm", lang_line(line::kOpenTitle), kWidth);
  Widget box = make_file_box(dialog);
  dialog.add_part(box, kHeight);
  dialog.ask([&] { return fsbOk(box); });
}

void fileSave() {
  const std::string& path = editor().curr_cont_file;
  if (can_save() && may_replace(path)) save_contour(path);
}

void SaveAsCallback() {
  if (!can_save()) return;
  Dialog dialog("SaveAs ", "dialog", lang_line(line::kSaveAs));
  Widget field = dialog.add_field(line::kNewName, "slineText");
  dialog.ask([&] {
    const std::string name = scan_file_name(StripLeading(StripTrailing(text_value(field))));
    if (name.empty()) return contourpad_err(lang_line(line::kNotPlain)), false;
    const std::string path = path_in_any_case(editor().curr_cont_path + name);
    return may_replace(path) && save_contour(path);
  });
}

}  // namespace qt7::cedit
