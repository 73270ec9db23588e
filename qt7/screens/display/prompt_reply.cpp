#include "qt7/screens/display/prompt_reply.h"

#include <algorithm>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/expression.h"

namespace qt7 {
namespace {

int choice_count(const PromptSetup& setup) {
  return std::min(static_cast<int>(setup.choices.size()), kLongestMenu);
}

std::string keys_of(const PromptSetup& setup, int choice) {
  const struct {
    int choice;
    const char* name;
  } keys[] = {{setup.enter_choice, "Enter Key, Screen DONE"},
              {setup.print_choice, "Jogbox PRINT"},
              {setup.done_choice, "Escape Key, Jogbox DONE"}};
  std::string names;
  for (const auto& key : keys)
    if (key.choice == choice) names += (names.empty() ? "" : ", ") + std::string(key.name);
  return names.empty() ? names : " (" + names + ")";
}

std::string menu_text(const PromptSetup& setup) {
  constexpr int kColumns = 80;
  const int margin = std::max(1, (kColumns - static_cast<int>(setup.title.size())) / 2);
  std::string text = std::string(margin, ' ') + ' ' + setup.title + "\n\n";
  for (int i = 0; i < choice_count(setup); ++i) {
    const PromptChoice& choice = setup.choices[i];
    text += choice.enabled
                ? format_text(" %2d  ", i + 1) + choice.label + ' ' + keys_of(setup, i) + "\n"
                : " --  " + choice.label + "\n";
  }
  return text;
}

bool take_choice(const PromptSetup& setup, int choice, std::string& reply) {
  if (choice < 0 || choice >= choice_count(setup) || !setup.choices[choice].enabled) return false;
  reply = setup.choices[choice].value;
  return true;
}

std::string quoted(std::string_view text) {
  std::string result(text);
  if (result.front() != '"') result.insert(0, 1, '"');
  if (result.size() == 1 || result.back() != '"') result += '"';
  return result;
}

}  // namespace

std::string prompt_text(const PromptSetup& setup, std::string_view text) {
  if (setup.choices.empty()) return std::string(text);
  if (setup.menu_first) return menu_text(setup) + "\n\n" + std::string(text);
  return std::string(text) + "\n\n" + menu_text(setup);
}

bool accept_reply(const PromptSetup& setup, int code, int key_choice, std::string_view typed,
                  std::string& reply) {
  if (code == op::kTextString) {
    // The language has no way to write a quote inside a text.
    if (typed.empty() || std::ranges::count(quoted(typed), '"') != 2) return false;
    reply = quoted(typed);
    return true;
  }
  if (code == kAsksChoice) {
    if (typed.empty()) return take_choice(setup, key_choice, reply);
    double number = 0;
    return expr(typed, number) == 0 && number >= 1 && number < kLongestMenu + 1 &&
           take_choice(setup, cut_number(number) - 1, reply);
  }
  double number = 0;
  if (!StrIsNum(typed) || expr(typed, number) != 0) return false;
  reply = typed;
  return true;
}

std::string what_to_reply(int code) {
  constexpr int kTypeNumber = 646, kTypeText = 647, kTypeChoice = 648;
  return GetTextPtr(kText20, code == op::kTextString ? kTypeText
                             : code == kAsksChoice   ? kTypeChoice
                                                     : kTypeNumber);
}

}  // namespace qt7
