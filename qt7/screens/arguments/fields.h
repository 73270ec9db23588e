// The fields of the argument screen, without their widgets: which a record gets, what they show,
// and how what was entered goes back into the record.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

struct NameList;

enum FieldKind { kKeyinField, kQuotedField, kSwitchField, kLettersField, kTextField, kFieldKinds };
inline constexpr std::array<int, kFieldKinds> kFieldsOfKind = {20, 3, 11, 3, 1};  // at most
inline constexpr int kMostFields = 20, kMostWords = 10, kMostLetters = 20;

struct Field {
  int argument = 0;  // its place in the record
  int16_t id = 0;    // argument record
  char letter = 0;
  FieldKind kind = kKeyinField;
  int of_kind = 0;  // how many of its kind stand before it
  std::string prompt;
  std::vector<std::string> choices;  // words or letters

  bool has_list() const { return std::string_view("FIPW").find(letter) != std::string_view::npos; }
};

// One for each argument in use. kErrTooManyArguments when the screen hasn't that many.
[[nodiscard]] int fd_InitFields(const pcd& record, std::vector<Field>& fields);

std::string field_value(const pcd& record, const Field& field);
// 0, or why the record doesn't take it.
[[nodiscard]] int fd_getvalue(pcd& record, const Field& field, std::string_view entered);

// What is wrong with the argument; 0 also when it is only empty.
int field_error(const pcd& record, const Field& field);
// The first one that is wrong, else the first that is missed, else the first.
std::size_t field_to_correct(const pcd& record, const std::vector<Field>& fields);
// The first that must be given and is empty, else the first.
std::size_t field_to_fill(const pcd& record, const std::vector<Field>& fields);

// The names behind its arrow. first_text: what the screen's first field holds.
int list_for_field(const Field& field, std::string_view first_text, NameList& list);

struct ChoiceGrid {
  int columns = 1, rows = 0;
};
ChoiceGrid choice_grid(const Field& field);

}  // namespace qt7
