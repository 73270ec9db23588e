// The one table of the widgets that the program takes from its interface files: where each stands
// in its form and what it looks like. Screens ask for their parts by the last name of the path.
#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// Palette colours, for classes that the colour file doesn't know.
struct Look {
  int foreground = 0, background = 0;
};

struct WidgetRow {
  const char* path;                   // from child to child; empty: the form itself
  const char* color_class = nullptr;  // none: as the interface file has it
  Look look = {};
  const char* icon = nullptr;
};

struct FormRow {
  const char* name;
  const char* inside;  // the form that it is a part of; none: it is fetched by its name
  std::span<const WidgetRow> parts;
};
std::span<const FormRow> widget_table();

class Form {
 public:
  Form() = default;
  // Finds and colours all parts of a form of the table. A missing one ends the program.
  explicit Form(Widget form);

  Widget widget() const { return form_; }
  Widget operator[](std::string_view name) const;

 private:
  Widget form_ = nullptr;
  std::vector<Widget> parts_;
};

}  // namespace qt7
