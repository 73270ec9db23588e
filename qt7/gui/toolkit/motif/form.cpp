#include "qt7/gui/toolkit/motif/form.h"

#include <X11/Intrinsic.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"

namespace qt7 {
namespace {

std::vector<Form> forms;

void store_name(Widget widget, XtPointer, XEvent*, Boolean*) {
  XStoreName(XtDisplay(widget), XtWindow(widget), XtName(widget));
  XtRemoveEventHandler(widget, StructureNotifyMask, False, store_name, nullptr);
}

void dress(Widget widget, const WidgetRow& row) {
  const auto [foreground, background] = row.look;
  if (row.icon)
    SetPixmapFGBG(widget, row.color_class, row.icon, kIconStandard, foreground, background);
  else if (row.color_class)
    SetLabelFGBG(widget, row.color_class, kAddLabel, foreground, background);
  if (const int says = row.says || !row.icon ? row.says : usual_button_text(row.icon))
    say_what_it_does(widget, GetTextPtr(kText20, says));
  if (row.tip) set_tool_tip(widget, GetTextPtr(kText20, row.tip));
  let_return_press(widget);
  name_window(widget);
}

void forget(Widget widget, XtPointer, XtPointer) {
  std::erase_if(forms, [widget](const Form& form) { return form.widget() == widget; });
}

}  // namespace

Form::Form(Widget form, std::span<const WidgetRow> rows) : form_(form), rows_(rows) {
  for (const WidgetRow& row : rows) {
    parts_.push_back(row.path[0] ? need_widget(form, row.path) : form);
    dress(parts_.back(), row);
  }
  forms.push_back(*this);
  XtAddCallback(form, "destroyCallback", forget, nullptr);
}

Form::Form(Widget parent, const char* name, std::span<const WidgetRow> rows)
    : Form(fetch_needed(parent, name), rows) {}

Widget Form::operator[](std::string_view name) const {
  for (Widget part : parts_)
    if (name == XtName(part)) return part;
  end_for_want_of(name, kErrInterface);
}

std::span<const Form> all_forms() { return forms; }

void name_window(Widget widget) {
  if (!XtIsWidget(widget)) return;  // a gadget has none
  if (XtWindow(widget))
    store_name(widget, nullptr, nullptr, nullptr);
  else
    XtAddEventHandler(widget, StructureNotifyMask, False, store_name, nullptr);
}

}  // namespace qt7
