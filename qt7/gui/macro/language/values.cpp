#include "qt7/gui/macro/language/values.h"

#include <cstdlib>
#include <string_view>

namespace qt7 {
namespace {

bool macro_isnumeric(std::string_view text) {
  if (text.starts_with('+') || text.starts_with('-')) text.remove_prefix(1);
  if (text.starts_with('.')) text.remove_prefix(1);
  return !text.empty() && text[0] >= '0' && text[0] <= '9';
}

}  // namespace

std::string text_of(const MacroValue& value) {
  if (const auto* text = std::get_if<PlainText>(&value)) return text->text;
  if (const auto* file = std::get_if<FileName>(&value)) return file->text;
  if (const auto* truth = std::get_if<bool>(&value)) return *truth ? "TRUE" : "FALSE";
  std::string list;
  for (const std::string& name : std::get<Names>(value)) list += (list.empty() ? "" : ",") + name;
  return list;
}

std::optional<double> number_of(const MacroValue& value) {
  const auto* text = std::get_if<PlainText>(&value);
  return text ? text->number : std::nullopt;
}

bool eval_bool(const MacroValue& value) {
  if (const auto* truth = std::get_if<bool>(&value)) return *truth;
  if (const auto number = number_of(value)) return *number != 0;
  return text_of(value) != "FALSE";
}

std::partial_ordering macro_compare(const MacroValue& a, const MacroValue& b) {
  if (const auto x = number_of(a), y = number_of(b); x && y) return *x <=> *y;
  const std::string first = text_of(a), second = text_of(b);
  if (macro_isnumeric(first) && macro_isnumeric(second))
    return std::atof(first.c_str()) <=> std::atof(second.c_str());
  return first <=> second;
}

}  // namespace qt7
