// The widgets of the measure screen, and the buttons of its two toolbars.
#pragma once
#include <functional>

#include "qt7/gui/frame/macro_button.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/screens/measure/work_area.h"

namespace qt7 {

void create_measure_form();
const Form& measure_form();

bool acquires();      // D1 is a scan's acquisition, not a feature
void EEconfig_set();  // its work area and toolbar take the place of the other

// action: what the buttons do that run no macro.
void bind_buttons(const std::function<void(MeasureButton)>& action);
void bind_hit_button(const char* macro);  // of features; null: it runs no macro
void enable_macro_buttons();

bool is_offered(MeasureButton);
void let_buttons_act(bool on);
Widget button_widget(MeasureButton);

}  // namespace qt7
