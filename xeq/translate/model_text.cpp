#include "xeq/translate/model_text.h"

#include <algorithm>

#include "qt7/foundation/language/keywords.h"
#include "qt7/foundation/text/text.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/label_name.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestName = 23;  // the model puts a letter in front

bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool is_letter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
bool is_control(unsigned char c) { return c < ' ' || (c >= 0x7f && c < 0xa0); }

// The Latin-1 letter that "%%" and this code stand for; 0 when there is none.
char sign_of(char code) {
  switch (TKtoupper(static_cast<unsigned char>(code))) {
    case 'C':
      return '\xd8';
    case 'D':
      return '\xb0';
    case 'P':
      return '\xb1';
    default:
      return 0;
  }
}

std::string as_label(const std::string& name) { return is_digit(name[0]) ? "XX" + name : name; }

// The language has its own use for these, whatever they would name.
bool is_reserved(const std::string& label) {
  return IsItRsvName(label) || IsItMath(label) || standard_feature_index(label) >= 0;
}

bool is_taken_whole(std::string_view name) {
  if (name.empty()) return false;
  const std::string label = as_label(std::string(name));
  // Subscripts, extensions, indirection, arguments of subroutines and the mark of measured copies.
  constexpr std::string_view kSpecial = "[]./@$`%'";
  return label.size() <= kLongestName && IsLabelValid(label) == 0 &&
         label.find_first_of(kSpecial) == label.npos &&
         std::none_of(label.begin(), label.end(), is_control);
}

std::string cut_to_fit(std::string name, const std::string& ending) {
  name.resize(std::min(name.size(), kLongestName - ending.size() - (is_digit(name[0]) ? 2 : 0)));
  return name + ending;
}

}  // namespace

std::string clean_text(std::string_view text) {
  std::string clean(text);
  for (std::size_t i = 0; i < clean.size(); ++i) {
    char& c = clean[i];
    if (c == '%' && i + 2 < clean.size() && clean[i + 1] == '%' && sign_of(clean[i + 2]))
      clean.replace(i, 3, 1, sign_of(clean[i + 2]));
    else if (c == '"')
      c = '\'';
    else if (c == '%' || c == '\\' || is_control(c))
      c = '_';
  }
  return clean;
}

std::string line_with_text(std::string_view head, std::string_view text) {
  const std::size_t room = kLongestModelLine - std::min(kLongestModelLine, head.size() + 2);
  std::string line;
  line.reserve(head.size() + text.size() + 3);
  line.append(head).append(1, '"').append(clean_text(text), 0, room).append("\"\n");
  return line;
}

bool ModelNames::claim(const std::string& name) {
  const std::string label = upper(as_label(name));
  return !is_reserved(label) && taken_.insert(label).second;
}

void ModelNames::reserve(std::string_view foreign) {
  if (!names_.contains(upper(foreign)) && is_taken_whole(foreign) && claim(std::string(foreign)))
    names_.emplace(upper(foreign), foreign);
}

const std::string& ModelNames::name(std::string_view foreign) {
  if (const auto known = names_.find(upper(foreign)); known != names_.end()) return known->second;
  reserve(foreign);
  std::string& name = names_[upper(foreign)];
  if (!name.empty()) return name;
  std::string plain(foreign.empty() ? "_" : foreign);
  std::replace_if(
      plain.begin(), plain.end(), [](char c) { return !is_letter(c) && !is_digit(c); }, '_');
  name = cut_to_fit(plain, "");
  for (int count = 2; !claim(name); ++count) name = cut_to_fit(plain, "_" + std::to_string(count));
  return name;
}

std::string ModelNames::label(std::string_view foreign) { return as_label(name(foreign)); }

}  // namespace qt7
