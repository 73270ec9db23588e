#include "qt7/screens/common/move_question.h"

#include <string>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/link/controller.h"

namespace qt7 {

bool confirm_move(std::string_view help, std::string_view question) {
  constexpr int kMachineMoves = 644;
  if (without_controller()) return MsgeConfirm(help, question);
  return MsgeConfirm(help, std::string(question) + "\n\n" + GetTextPtr(kText20, kMachineMoves));
}

}  // namespace qt7
