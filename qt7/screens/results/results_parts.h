// The windows that make up the results screen, as they know each other.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/screens/results/rules/report_choices.h"

namespace qt7 {

ReportChoices& report_choices();
// Every button sends a few letters: the first chooses a handler, which gets the rest.
void ResCmds(std::string_view command);
void results_button_pressed(Widget, void* command, void* reason);  // of the interface files
void set_preview();

// The devices' rows, with the buttons beside them
void device_rows_create(Widget panel);
void show_device_rows();
void fileCmds(std::string_view command);
void outputCmds(std::string_view command);
void axesCmds(std::string_view command);
void tolCmds(std::string_view command);
void formatCmds(std::string_view command);
void modeCmds(std::string_view command);
void stdplanCmds(std::string_view command);

// The tolerance screen
void tol_create();
void tolerance_cmds(std::string_view command);

// The text screen
void restext_create();
void ResTextCmds(std::string_view command);

// Sides of a cell, in hundredths of its form.
struct Cell {
  int left, top, right, bottom;
};
Widget make_label(Widget parent, const std::string& name, const char* color_class);
void put_in(Widget child_of_form, Cell, int gap = 0);

}  // namespace qt7
