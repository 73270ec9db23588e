#include "qt7/foundation/operator.h"

#include <string>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"

namespace qt7 {
namespace {

std::string text(int n) { return GetTextPtr(kText20, n); }

}  // namespace

int ask_about_file(int question, std::string_view name, std::string_view path) {
  constexpr int kMayDelete = 104;
  if (question <= 0 || path.empty()) return 0;
  const std::size_t slash = path.rfind('/');
  if (slash != path.npos) path.remove_prefix(slash);
  std::string shown = name.empty() ? text(question) + " "
                                   : text(92) + " " + std::string(name) + " " + text(95) + " ";
  shown += text(93) + " " + std::string(path) + " ";
  shown += question == kMayDelete ? "?\n" : text(94) + "\n" + text(96) + "\n";
  return the_operator().PrteAskOk("", shown) ? 0 : kErrRefused;
}

int DoPrompt(int text1, std::string_view with1, int text2, std::string_view with2, bool ask) {
  std::string shown = text(text1) + " " + std::string(with1) + "\n" + text(text2);
  if (!with2.empty()) shown += " " + std::string(with2);
  shown += ask ? " ?\n" : "\n";
  return the_operator().PrteAskOk("", shown) ? 0 : kErrAborted;
}

}  // namespace qt7
