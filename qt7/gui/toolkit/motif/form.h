// A form of the interface files with the parts that its screen names: where each stands in the form
// and what it looks like. The screen then asks for a part by the last name of its path.
#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/colours.h"

namespace qt7 {

// Palette colours, for classes that the colour file doesn't know.
struct Look {
  int foreground = 0, background = 0;
};
inline constexpr Look kFrame{kWhite, kGray}, kPlain{kBlack, kGray}, kPaper{kBlack, kWhite};
inline constexpr Look kNotice{kWhite, kBlack}, kAction{kWhite, kBlue};
inline constexpr Look kYes{kWhite, kGreen}, kNo{kWhite, kRed};

struct WidgetRow {
  const char* path;                   // from child to child; empty: the form itself
  const char* color_class = nullptr;  // none: as the interface file has it
  Look look = {};
  const char* icon = nullptr;
  // What a picture button does, as numbers of short texts. `says` is its caption, or its tool tip
  // where the layout has no room for one; tick, cross and help need neither.
  int says = 0, tip = 0;
};

class Form {
 public:
  Form() = default;
  // Finds and colours the parts; a missing one ends the program. The rows outlive the form.
  Form(Widget form, std::span<const WidgetRow> rows);
  // Fetches it first, unmanaged.
  Form(Widget parent, const char* name, std::span<const WidgetRow> rows);

  Widget widget() const { return form_; }
  Widget operator[](std::string_view name) const;
  std::span<const WidgetRow> rows() const { return rows_; }

 private:
  Widget form_ = nullptr;
  std::span<const WidgetRow> rows_;
  std::vector<Widget> parts_;
};

// All that have been made, so that their rows can be checked against what is installed.
std::span<const Form> all_forms();

// With their names on the display, windows can be found by inspection tools and test operators.
void name_window(Widget);

}  // namespace qt7
