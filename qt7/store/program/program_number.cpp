#include "qt7/store/program/program_number.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {
constexpr int kScanDecimals = 6;
constexpr int kMostDecimals = 100;
constexpr int kDecimalsOfInches = 3;

int with_decimals(int least, std::string& text, double value, int room) {
  return StripTrail0s(text, std::max(IntConf(setting::kProgramDecimals), least), value, room);
}
}  // namespace

int StripTrail0s(std::string& text, int decimals, double value, int room) {
  if (program_kind(current_program().head.type) == kScanProgram)
    decimals = kScanDecimals;
  else if (decimals == -1)
    decimals = std::max(IntConf(setting::kProgramDecimals), cv()->inch ? kDecimalsOfInches : 0);
  text = fixed_text(value, 0, std::clamp(decimals, 0, kMostDecimals));

  if (IntConf(setting::kStripZeros) == 1 && text.find('.') != std::string::npos) {
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
  }
  if (static_cast<int>(text.size()) < room) return 0;
  text.resize(std::clamp<std::size_t>(std::max(room, 0), 0, text.size()));
  return kErrTooLong;
}

int configured_number(std::string& text, double value, int room) {
  return StripTrail0s(text, -1, value, room);
}

int judged_number(std::string& text, double value, int room) {
  return with_decimals(6, text, value, room);
}

int touched_number(std::string& text, double value, int room) {
  return with_decimals(4, text, value, room);
}

}  // namespace qt7
