// The last commands that the interpreter has executed, as the history window lists them.
#pragma once
#include <functional>
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

inline constexpr int kHistoryCommands = 10;

// Not while a tool-change program runs.
bool CanHistoryBeUpdated();

void HistUpdateUI(const Co& co);
void forget_history();

// Slot 0 is the oldest, kHistoryCommands - 1 the newest; null when nothing is there yet.
const Co* history_command(int slot);
std::string history_line(const Co& co);

// Called with each command that joins the history, while the window is shown.
void watch_history(std::function<void(const Co&)> watcher);

}  // namespace qt7
