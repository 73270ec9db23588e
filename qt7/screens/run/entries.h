// Every way to run a stored program in the window. An entry records what is to be run and queues
// the run itself.
#pragma once
#include <string_view>

namespace qt7 {

void x_entry();       // the part program
void append_entry();  // the same, then its learning goes on
void eos_entry();
void executesub_entry();
void executeprofile_entry(char mode);  // 'A': a scan that is learned in append mode
void noxeqprofile_entry(char mode);
int executellf_entry();
int executeeditor_entry(std::string_view argument);  // "BLOCK": with the block editor

// Copies the text of the current level's program to the same name with ".000". 0 or an error; a
// text that can't be written, is empty or doesn't exist isn't copied.
int llf_backup(const char* caller);

}  // namespace qt7
