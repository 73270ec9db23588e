// The main window: menu bar, work area with its pages, the area that a module's form takes instead,
// and the hints.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void mainwin_create();
Widget main_part(std::string_view name);
void qt7_up(bool with_page);                      // shows the window for a run
void qt7_down(bool keep_stored_program = false);  // and puts it back to idle
void hide_work();  // work area and module forms, when the program ends
void main_about();
void dummy_activate(Widget, void* text, void* reason);  // buttons, by the text that they carry

// A module's form in place of the work area. Letters: B block editor, M measure, R results, X
// execute; '\0': any.
enum class ModuleForm { kBlockEditor, kMeasure, kResults, kExecute, kOther };
void name_module_form(ModuleForm kind, Widget form);  // so that m_is knows it
void m_up(Widget form, const char* name);
void m_down(const char* tag);
bool m_is(char letter);

// Pages of the work area. Letters: K keyboard entry, P menu page; '\0': any.
void p_create();
void p_up(Widget page);
void p_down(const char* name);
void p_show(bool on);
bool p_is(char letter);

// The help key of a command's screens, such as "MEAS_CIRCL".
std::string str_cmd_opt(int command, int option);
void var_initarg(int command, int option, bool clear);

int var_hook(int32_t command, int result, int32_t& subscription);
int global_hook(int32_t command, int result, int32_t& subscription);

}  // namespace qt7
