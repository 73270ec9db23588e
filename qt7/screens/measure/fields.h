// What the measure screen tells about the command, and what the operator may type there.
#pragma once
#include <string>

namespace qt7 {

void create_fields();
void fill_fields();            // from D1 and the machine's state
void forget_macro_settings();  // title and reference length, when a new level begins

void show_default_icon();  // of D1, unless its macro has chosen one
void ShowWorkPlane();      // as D1 and its probe compensation need it

// As they would stand in a program line; empty when the field isn't offered.
std::string typed_label();
std::string PlaneFromUIMeasScreen();

[[nodiscard]] int EEstdplan_get();  // the chosen standard plane is learned around the feature

void EEtip_set();
void EEstatus_set();
void meas_IconArrow(int x, int y);  // for the next icon

}  // namespace qt7
