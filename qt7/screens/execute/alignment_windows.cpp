#include "qt7/screens/execute/alignment_windows.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/screens/execute/prompt_screen.h"

namespace qt7 {

void AlignmentWindows::StatWinDisplay(std::string_view status) { qt7::StatWinDisplay(status); }

int AlignmentWindows::choose(std::string_view text, std::string_view title,
                             std::span<const std::string> choices) {
  PromptSetup Retry321;
  Retry321.title = title;
  for (const std::string& choice : choices)
    Retry321.choices.push_back({choice, true, std::to_string(Retry321.choices.size())});
  std::string reply;
  if (const int error = PromptScreenReply(kAsksChoice, Retry321, text, reply)) return error;
  return static_cast<int>(parse_integer(reply).value_or(kErrAborted));
}

}  // namespace qt7
