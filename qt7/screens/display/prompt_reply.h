// What a running program asks the operator, and which replies it accepts.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

inline constexpr int kLongestMenu = 10;

struct PromptChoice {
  std::string label;
  bool enabled = true;
  std::string value;  // the reply that it gives
};

struct PromptSetup {
  bool take_down = true;                                       // once a reply was accepted
  int enter_choice = -1, print_choice = -1, done_choice = -1;  // index of a choice; -1: none
  bool menu_first = false;
  std::string title;
  std::vector<PromptChoice> choices;  // none: a text or a number is asked for
};

// The text with its menu.
std::string prompt_text(const PromptSetup& setup, std::string_view text);

// The command's code says what kind of reply is wanted.
inline constexpr int kAsksChoice = 0;
// key_choice: what an empty reply chooses. False: the reply isn't accepted.
bool accept_reply(const PromptSetup& setup, int code, int key_choice, std::string_view typed,
                  std::string& reply);
std::string what_to_reply(int code);  // told when a reply was refused

}  // namespace qt7
