// The life cycle that every module of the measuring program follows: a fixed table of modules,
// whose hooks get the commands that they subscribed to, in the table's order.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/learn/hook_commands.h"

namespace qt7 {

// Gets the result so far and returns it unless it has another. At QT_STARTUP it sets the commands
// that it wants to see later; a hook that sets none is called for all of them.
using Hook = std::function<int(int32_t command, int result, int32_t& subscription)>;

// Puts a module's hook into its row, such as "XQ_hook"; a row without one does nothing. Modules
// outside this folder do so before the program starts.
void set_hook(std::string_view row, Hook hook);

int proc_hook(const char* name, int32_t command, int result);

int QT_startup(int result);
int QT_init(int result);
int QT_session(int result);
int QT_endsession(int result);
int QT_flush(int result);
int QT_fin(int code);  // these two end the process
int QT_fatal(int code);

// Commands whose negative results end the program.
void set_fatal_mask(int32_t commands);
int32_t fatal_mask();

// Called once, after all hooks, at the next such command.
using HookCallback = std::function<int(int32_t command, int result)>;
void add_hook_callback(int32_t command, std::string_view name, HookCallback callback);
void remove_hook_callback(int32_t command, std::string_view name);

// The result, unless it is one that ends the program.
int TestFatal(int result);
bool IsFatal(int result);

void reset_life_cycle();

}  // namespace qt7
