#include "qt7/gui/macro/language/functions.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/learn/tips_while_learning.h"
#include "qt7/gui/macro/language/recall_types.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/store/roles/argument_defaults.h"

namespace qt7 {
namespace {

using Text = const std::string&;

int func_label(Text text, Text, MacroValue& result) {
  std::string name;
  const int error = macro_deflabel(0, text, name);
  result = plain(name);
  return error;
}

int file_name(Text text, Text, MacroValue& result) { return result = FileName{text}, kOk; }

int func_fd(Text name, Text, MacroValue& result) {
  const int device = FindFD(name);
  if (device < 0) return device;
  result = plain(files().FD[device].FileName.str());
  return std::min(Fflush(device), 0);
}

int func_base(Text text, Text, MacroValue& result) {
  return result = plain(text.substr(0, text.rfind('.'))), kOk;
}

int func_file(Text prefix, Text type, MacroValue& result) {
  const int code = NameToRecallType(type);
  if (code < 0) return code;
  std::string name;
  const int error = the_argument_defaults().GetDefNameItem(prefix, code, name);
  result = plain(name);
  return std::min(error, 0);
}

constexpr struct {
  std::string_view word;
  MacroFunction function;
} kFunctions[] = {{"%LABEL", func_label}, {"%READ", file_name}, {"%FD", func_fd},
                  {"%ICON", file_name},   {"%BASE", func_base}, {"%FILE", func_file}};

}  // namespace

MacroFunction isfunc(std::string_view word) {
  for (const auto& row : kFunctions)
    if (row.word == word) return row.function;
  return nullptr;
}

int macro_deflabel(int32_t option, std::string_view label, std::string& name) {
  if (option == op::kTextAssignment || option == op::kNumberAssignment) option = 0;
  const auto [base, extension] = sep_varext(label);
  name = base;
  const int result = new_label(option, name);
  name += extension;
  return std::min(result, 0);
}

}  // namespace qt7
