#include "qt7/screens/arguments/fields.h"

#include <algorithm>
#include <climits>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/screens/arguments/text_rules.h"
#include "qt7/screens/lists/name_lists.h"

namespace qt7 {
namespace {

constexpr std::size_t kTextColumns = 58;

FieldKind kind_of(char letter) {
  switch (letter) {
    case 'Q':
      return kQuotedField;
    case 'S':
    case 'i':
      return kSwitchField;
    case 'a':
      return kLettersField;
    case 'T':
      return kTextField;
    default:
      return kKeyinField;
  }
}

std::vector<std::string> choices_of(const FieldDescriptor& descriptor) {
  std::vector<std::string> choices;
  for (const std::string& word : descriptor.words)
    if (!word.empty() && word != ".") choices.push_back(word);
  for (const char letter : descriptor.letters) choices.emplace_back(1, letter);
  return choices;
}

std::string keyed_value(std::string_view entered) {
  entered = StripLeading(entered);
  entered = entered.substr(0, entered.find_last_not_of(" \t") + 1);
  return entered.starts_with('"') ? std::string(entered) : upper(entered);
}

bool is_missed(const pcd& record, const Field& field) {
  const ArgRec* argument = GetArgRec(field.id);
  return record.ArgError[field.argument] == kErrArgumentEmpty && argument &&
         argument->empty_class != 'H';
}

}  // namespace

int fd_InitFields(const pcd& record, std::vector<Field>& fields) {
  fields.clear();
  const CatalogueOption* option = db_Option(record.major, record.minor);
  if (!option || std::ssize(option->fields) < record.nargs) return kErrOptionNumber;
  std::array<int, kFieldKinds> taken = {};
  for (int i = 0; i < record.nargs; ++i) {
    if (!in_use(record, i)) continue;
    const FieldDescriptor& descriptor = option->fields[i];
    const FieldKind kind = kind_of(descriptor.type);
    const Field& field =
        fields.emplace_back(Field{i, descriptor.id, descriptor.type, kind, taken[kind]++,
                                  descriptor.name, choices_of(descriptor)});
    if (taken[kind] > kFieldsOfKind[kind] ||
        std::ssize(field.choices) > (kind == kSwitchField ? kMostWords : kMostLetters))
      return fields.clear(), kErrTooManyArguments;
  }
  return kOk;
}

std::string field_value(const pcd& record, const Field& field) {
  if (field.kind != kTextField) return varlate_get(record, field.argument);
  std::string text;
  return buf_get_text(record, field.argument, text) == kOk ? text : "";
}

int fd_getvalue(pcd& record, const Field& field, std::string_view entered) {
  const int i = field.argument;
  if (field.kind == kTextField)
    return buf_save_text(record, i, TruncateText(entered, kTextColumns));
  const std::string value =
      field.kind == kQuotedField ? std::string(entered) : keyed_value(entered);
  // A decimal comma would make two arguments of it, and move all that follow.
  if (field.kind != kQuotedField)
    if (const int error = check_one_argument(value)) return error;
  if (field.letter == 'L' && value.find('=') != value.npos)
    return error_about(kErrLabelCharacter, value);
  if (value.empty() && !is_variable(slot_text(record, i))) set_slot_text(record, i, "");
  return varlate_put(record, i, value);
}

int field_error(const pcd& record, const Field& field) {
  const int status = record.ArgError[field.argument];
  const bool only_empty = status == kErrArgumentEmpty || status == kErrAutoArgumentMark ||
                          (status == kErrArgumentNotGiven && record.error != status);
  return only_empty ? kOk : status;
}

std::size_t field_to_correct(const pcd& record, const std::vector<Field>& fields) {
  for (std::size_t i = 0; i < fields.size(); ++i)
    if (field_error(record, fields[i])) return i;
  for (std::size_t i = 0; i < fields.size(); ++i)
    if (is_missed(record, fields[i])) return i;
  return 0;
}

std::size_t field_to_fill(const pcd& record, const std::vector<Field>& fields) {
  const auto must_be_filled = [&](const Field& field) {
    const ArgRec* argument = GetArgRec(field.id);
    return argument && argument->empty_class == 'u' && field_value(record, field).empty();
  };
  const auto found = std::ranges::find_if(fields, must_be_filled);
  return found == fields.end() ? 0 : found - fields.begin();
}

int list_for_field(const Field& field, std::string_view first_text, NameList& list) {
  if (field.letter == 'I') return ListItemArg(field.id, INT_MAX, list);
  if (field.letter == 'P') return ListItemPrecArg(field.id, keyed_value(first_text), INT_MAX, list);
  return ListFeatureArg(field.id, INT_MAX, list);
}

ChoiceGrid choice_grid(const Field& field) {
  constexpr int kLettersInRow = 25, kAroundWord = 3;
  int longest = field.kind == kLettersField ? 2 : 0;
  for (const std::string& word : field.choices) longest = std::max<int>(longest, word.size());
  const int columns = std::max(kLettersInRow / (longest + kAroundWord), 1);
  return {columns, (static_cast<int>(field.choices.size()) + columns - 1) / columns};
}

}  // namespace qt7
