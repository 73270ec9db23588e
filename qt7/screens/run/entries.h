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

// From here on the first change of the program's text keeps the former one.
void llf_backup(const char* caller);

}  // namespace qt7
