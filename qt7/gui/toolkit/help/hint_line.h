// The two hints at the bottom of the main window: command words and a sentence. Pushed hints cover
// the resting one.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

class Form;
struct CatalogueEntry;

void create_arm(const Form& main_window);
void set_arm(std::string_view words, std::string_view hint);  // the resting hint
void push_arm(std::string_view words, std::string_view hint);
void pop_arm();
void show_arm(int index);
void arm_llf_hint(int command, int option, std::string_view hint);
void arm_activate(const CatalogueEntry* entry);   // its words and hint; null: nothing
void arm_uid(Widget, void* entry, void* reason);  // the same as a button's callback
void load_indicator();                            // one step of progress

}  // namespace qt7
