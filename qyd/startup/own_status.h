// The status fields of the own controller's replies, and the servo errors that they stand for.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qt7::qyd {

// Bits 8 to 12 of the main status say which of these classes has errors.
inline constexpr int kErrorClasses = 5, kFirstClassBit = 8;
inline constexpr const char* kClassRequests[kErrorClasses] = {"81", "83", "84", "85", "86"};

// The hexadecimal digits behind the first marker; none without a marker.
std::optional<std::string_view> status_digits(std::string_view line, std::string_view markers);
uint64_t status_value(std::string_view digits);  // of the last sixteen

struct ServoErrorText {
  int number;
  std::string text;
};
// error_class counts from 0. The database of servo errors must be loaded.
std::vector<ServoErrorText> servo_errors_of(int error_class, uint64_t bits);

}  // namespace qt7::qyd
