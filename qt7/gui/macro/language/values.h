// The values of macro expressions, their truth and their order.
#pragma once
#include <compare>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace qt7 {

struct PlainText {
  std::string text;
  std::optional<double> number;  // when it is a number of the part program
};
struct FileName {  // what %READ and %ICON make
  std::string text;
};
using Names = std::vector<std::string>;
using MacroValue = std::variant<PlainText, FileName, Names, bool>;

inline MacroValue plain(std::string text) { return PlainText{std::move(text), {}}; }

// Truths are TRUE and FALSE; names have commas between them.
std::string text_of(const MacroValue&);
std::optional<double> number_of(const MacroValue&);
// Only FALSE and the number 0 of a part program are false.
bool eval_bool(const MacroValue&);
// As numbers when both are or begin like one, else as texts.
std::partial_ordering macro_compare(const MacroValue& a, const MacroValue& b);

}  // namespace qt7
