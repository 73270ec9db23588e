// Work that a callback or a request starts, but that the main loop runs on a later idle turn: one
// call a turn, in the order in which they were added.
#pragma once
#include <functional>
#include <string_view>

namespace qt7 {

void AddCall(std::string_view name, std::function<void()> call);  // name: 15 characters count
bool NextCall();                                                  // whether one ran
void RemoveCall(std::string_view name);  // all pending calls of that name; empty: all
bool IsEmptyCall();

}  // namespace qt7
