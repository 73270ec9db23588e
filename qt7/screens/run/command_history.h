// The last commands that the interpreter has executed, as the history window lists them. Those
// whose error was taken by a label stay longer than others.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

inline constexpr int kHistoryCommands = 10;

// Not while a tool-change program runs.
bool CanHistoryBeUpdated();

void HistUpdateUI(const Co& co);
void HistoryError(std::string_view error);  // of the newest command
void forget_history();

// Slot 0 is the oldest, kHistoryCommands - 1 the newest; null when nothing is there yet.
const Co* history_command(int slot);
std::string history_line(int slot);
std::string history_error(int slot);  // lines that fit below it; empty: none, or it stopped the run

// Called whenever the history changes, while the window is shown.
void watch_history(std::function<void()> watcher);

}  // namespace qt7
