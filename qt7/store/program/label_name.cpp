#include "qt7/store/program/label_name.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"

namespace qt7 {
namespace {
constexpr std::string_view kBadCharacters = " \t~!#&=|\\{}:;\",?";
}  // namespace

int IsLabelValid(std::string_view name) {
  error_details().label_letter = '\0';
  if (name.empty()) return kErrLabelMissing;
  const bool starts_with_digit = name[0] >= '0' && name[0] <= '9';
  const std::size_t bad = starts_with_digit ? 0 : name.find_first_of(kBadCharacters);
  if (bad == std::string_view::npos) return 0;
  error_details().label_letter = name[bad];
  lprintf(trace::kPass, "IsLabelValid(%.*s): Bad character (%c)\n", static_cast<int>(name.size()),
          name.data(), name[bad]);
  return kErrLabelCharacter;
}

}  // namespace qt7
