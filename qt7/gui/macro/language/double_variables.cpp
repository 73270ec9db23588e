#include "qt7/gui/macro/language/double_variables.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/store/program/program_number.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostVariables = 99, kLongestName = 23;
constexpr int kLongestNumber = 200;

std::map<std::string, double> doubles;  // by their names with the tilde

// The sign at the text's start with the letters and digits behind it.
std::string_view leading_name(std::string_view text) {
  const auto end = std::find_if(text.begin() + 1, text.end(), [](char c) {
    return !(c >= '0' && c <= '9') && !(c >= 'A' && c <= 'Z') && !(c >= 'a' && c <= 'z');
  });
  return {text.begin(), end};
}

// `look_up` gives a name's value, or false.
template <typename LookUp>
std::string expand(std::string_view text, char sign, LookUp look_up) {
  std::string expanded, value;
  for (std::size_t at; (at = text.find(sign)) != std::string_view::npos;) {
    const std::string_view name = leading_name(text.substr(at));
    expanded += text.substr(0, at);
    expanded += look_up(upper(name), value) ? value : name;
    text.remove_prefix(at + name.size());
  }
  return expanded += text;
}

// Shortest text that gives the same number again.
std::string whole_text(double value) {
  char digits[400];
  const auto end = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed);
  return {digits, end.ptr};
}

// In a calculation a number keeps what the program's decimals would cut off.
std::string expand_exactly(std::string_view text) {
  return expand(text, '~', [](const std::string& name, std::string& value) {
    const auto found = doubles.find(name);
    return found != doubles.end() && (value = whole_text(found->second), true);
  });
}

std::string ExpandMacroVars(std::string_view text) {
  return expand(text, '%', [](const std::string& name, std::string& value) {
    return vartab_get(name, value) == kOk;
  });
}

std::string_view without_comment(std::string_view text) {
  std::size_t at = text.find('!');
  while (at != std::string_view::npos && text.substr(at).starts_with("!="))
    at = text.find('!', at + 1);
  return text.substr(0, at);
}

}  // namespace

std::string ExpandTilde(std::string_view text) {
  return expand(text, '~', [](const std::string& name, std::string& value) {
    const auto found = doubles.find(name);
    return found != doubles.end() && StripTrail0s(value, -1, found->second, kLongestNumber) == kOk;
  });
}

int DoDoubleAssignment(std::string_view text) {
  text = StripLeading(without_comment(text));
  if (!text.starts_with('~')) return kErrSyntax;
  const std::string name = upper(leading_name(text));
  text = StripLeading(text.substr(name.size()));
  if (name.size() > kLongestName || !text.starts_with('=')) return kErrSyntax;
  if (doubles.size() >= kMostVariables && !doubles.contains(name)) return kErrSyntax;
  double value = 0;
  if (const int error = expr(ExpandMacroVars(expand_exactly(upper(text.substr(1)))), value))
    return error;
  doubles[name] = value;
  return kOk;
}

void StartMacro() { doubles.clear(); }

}  // namespace qt7
