// What a macro asks between INPUT and ENDINPUT, and what the operator's answers do. The screen only
// shows these entries.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/macro/language/values.h"

namespace qt7 {

enum class InputKind {
  kGetCounter,
  kDisplay,
  kKeyRecall,
  kRecall,
  kMulti,
  kSelect,
  kKeyin,
  kRecallMany
};

// What the screen has for all entries together.
inline constexpr int kInputPrompts = 16, kInputFields = 16, kInputSelects = 6;
inline constexpr std::size_t kSelectOptions = 18, kMultiItems = 5, kCounterItems = 6;

struct InputItem {
  std::string prompt, variable;
  std::string types;  // kinds of list, a character each
};

struct InputEntry {
  InputKind kind = InputKind::kKeyin;
  std::vector<InputItem> items;     // one; MULTI and GETCOUNTER have several
  std::vector<MacroValue> options;  // of SELECT; a FileName is an icon
  std::size_t current = 0;          // among them
  MacroValue shown;                 // by DISPLAY; a FileName stands for its content
  Names chosen;                     // in RECALLMANY

  // GETCOUNTER with more than three items shows a point and a direction.
  bool in_two_rows() const { return kind == InputKind::kGetCounter && items.size() > 3; }
};

struct InputBlock {
  std::string title;
  std::string error;  // of INPUTERROR, until the operator does something about it
  std::vector<InputEntry> entries;
};
extern InputBlock MI;

// 0, or kErrInputNotOffered when the screen has no room for it.
[[nodiscard]] int MI_input(InputEntry entry);
InputEntry* exclusive_entry();  // the one with a list or a text; null without one

// A choice is stored at once. When its variable is linked or synchronised, the block runs again.
void choose_value(const std::string& variable, std::string_view value);
void choose_option(InputEntry& select, std::size_t option);
// Has the top frame go on at its INPUT line. 1, or 0 when that is under way already.
int macrocmd_dosync(int attributes);

// What is chosen in the list of RECALLMANY. 0 or kErrNoMultipleChoice.
[[nodiscard]] int RVRecallMany(Names& names);

}  // namespace qt7
