// Which lines give values to those behind them, and which take them.
#pragma once

namespace qt7 {

struct Co;

// Behind an edit others may come from it, though no later line names it.
bool may_make_a_value(const Co& co);
bool names_a_value(const Co& co);  // it may have another one by now

}  // namespace qt7
