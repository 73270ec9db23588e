#include "qt7/gui/learn/pcd_options.h"

#include <string_view>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

const OptionRec* option_of_command(int command, int32_t code) {
  const CommandRec* record = GetComRec(command);
  const OptionRec* first = record ? GetFirstOpt(command) : nullptr;
  for (int i = 0; first && i < record->option_count; ++i)
    if (first[i].code == code) return first + i;
  return nullptr;
}

std::string_view shown_name(std::string_view name) { return name.starts_with('*') ? "" : name; }

void add_field(int16_t id, std::vector<ArgumentField>& fields) {
  const ArgRec* record = GetArgRec(id);
  fields.push_back({id, record ? record->field_letter : 'I'});
}

}  // namespace

bool find_option_fields(int command, int32_t code, OptionFields& option) {
  option = {};
  if (code == op::kTextAssignment || code == op::kNumberAssignment) {
    option.fields = {{0, 'L'}, {0, 'A'}};
    return true;
  }
  if (code == op::kComment || code == op::kKeptLine) {
    option.fields = {{0, 'A'}};
    return true;
  }
  const OptionRec* record = option_of_command(command, code);
  if (!record) return false;
  option.kind = record->kind;
  option.flags = record->flags;
  option.option_class = record->option_class;
  option.controller = record->controller;
  const bool names_a_feature =
      std::string_view("DFL").find(record->kind_letter) != std::string_view::npos;
  if (names_a_feature && record->label_argument > 0)
    add_field(record->label_argument, option.fields);
  for (int i = 0; i < record->argument_count && i < kMaxArguments; ++i)
    add_field(record->arguments[i], option.fields);
  return true;
}

std::string command_text(int command, int32_t code) {
  if (code == op::kTextAssignment || code == op::kNumberAssignment || code == op::kDeleted ||
      code == op::kComment || code == op::kKeptLine)
    return "";
  const CommandRec* record = GetComRec(command);
  if (!record) return "";
  const OptionRec* option = option_of_command(command, code);
  std::string text(shown_name(record->name));
  text += '/';
  if (option) text += shown_name(option->name);
  return text + ";";
}

}  // namespace qt7
