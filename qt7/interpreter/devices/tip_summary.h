// The data of qualified tips as the operator reads them.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// Lists a tip of "temptip" on a device: an empty name stands for the current one, a name that
// begins with '?' for all. With a text, the lines are collected there instead.
int TipSummary(std::string_view name, int device, std::string* text = nullptr);

}  // namespace qt7
