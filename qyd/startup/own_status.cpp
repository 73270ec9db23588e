#include "qyd/startup/own_status.h"

#include "qt7/foundation/language/servo_db.h"

namespace qt7::qyd {
namespace {

constexpr std::string_view kDigits = "0123456789ABCDEF";
constexpr int kErrorsOfClass = 64;

}  // namespace

std::optional<std::string_view> status_digits(std::string_view line, std::string_view markers) {
  const std::size_t marker = line.find_first_of(markers);
  if (marker == line.npos) return {};
  line.remove_prefix(marker + 1);
  return line.substr(0, line.find_first_not_of(kDigits));
}

uint64_t status_value(std::string_view digits) {
  uint64_t value = 0;
  for (const char digit : digits) value = value << 4 | kDigits.find(digit);
  return value;
}

std::vector<ServoErrorText> servo_errors_of(int error_class, uint64_t bits) {
  std::vector<ServoErrorText> errors;
  for (int bit = 0; bit < kErrorsOfClass; ++bit) {
    ServoErrorText error = {error_class * kErrorsOfClass + bit, ""};
    int process, display;
    if ((bits >> bit & 1) && GetServoError(error.number, true, process, display, error.text) == 0)
      errors.push_back(error);
  }
  return errors;
}

}  // namespace qt7::qyd
