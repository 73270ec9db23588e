#include "xeq/dbrefdoc/argument_texts.h"

#include <cmath>
#include <cstring>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::dbrefdoc {

namespace {

// Remembered values before any command has changed them, in millimetres. Codes that follow the
// machine or the settings have none.
constexpr struct {
  int code;
  double value;
} kStartValues[] = {{10, 0},    {28, 5.02}, {29, 101.6}, {31, 9.525}, {39, 25.4},
                    {40, 25.4}, {41, 25.4}, {45, 3},     {46, 8},     {47, 0.1}};

std::string number(double value, bool whole) {
  if (whole) return format_text("%d", static_cast<int>(value));
  std::string text = format_text("%.6f", value);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

std::string number_default(const ArgRec& argument) {
  const bool whole = argument.type == 'I';
  const int code = argument.default_setting;
  if (code == -3) return number(GetRange(argument.last), whole);
  if (code == -2) return number(GetRange(argument.first), whole);
  if (code >= 0 && code <= 9) return number(code, whole);
  for (const auto& start : kStartValues)
    if (start.code == code) return number(start.value, whole);
  return {};
}

// Where the files of a list stand, for the list kinds that show a directory.
constexpr struct {
  int list, file_kind;
} kDirectories[] = {{1, 2},   {2, 3},   {4, 16},  {5, 7},   {6, 13},  {7, 6},   {8, 9},
                    {10, 8},  {17, 10}, {18, 17}, {19, 12}, {20, 11}, {21, 19}, {22, 20},
                    {23, 18}, {25, 15}, {41, 27}, {42, 15}, {43, 32}, {44, 33}, {45, 35},
                    {46, 12}, {47, 32}, {48, 32}, {49, 32}, {50, 32}, {73, 32}};

std::string words(int number) { return GetTextPtr(kTextDb, number); }

std::string source_of(int list) {
  if (list == 17) return words(47);
  for (const auto& row : kDirectories)
    if (row.list == list) {
      std::string path;
      if (f_MakeName("a", row.file_kind, path) != 0) return {};
      return words(45) + " " + path.substr(0, path.rfind('/'));
    }
  if (list == 9) return words(44) + " temptip";
  if (list == 11) return words(49);
  if (list == 12 || list == 16) return words(50);
  if (list >= 13 && list <= 15) return words(48);
  if (list == 24) return words(46);
  if (list == 71) return words(51);
  if ((list >= 29 && list <= 40) || list == 26 || list == 88) return words(110);
  if (list >= 51 && list <= 57) return words(113);
  if ((list >= 58 && list <= 70) || list == 81) return words(112);
  return {};
}

}  // namespace

std::string default_text(const ArgRec& argument) {
  const int code = argument.default_setting;
  if (code == -1) return {};
  if (argument.type == 'S') return code >= 0 ? GetSwitchANY(argument.first + code) : std::string();
  if (std::strchr("IRXYZ", argument.type)) return number_default(argument);
  if (argument.type == 'A' && code == 21) return "XYZ";
  return {};
}

std::string list_text(const ArgRec& argument) {
  std::string source;
  switch (argument.field_letter) {
    case 'I':
      source = source_of(argument.default_value);
      break;
    case 'P':
      source = words(44) + "...";
      break;
    case 'F':
    case 'W':
      source = words(110);
      break;
    default:
      break;
  }
  return source.empty() ? source : words(10) + " " + source;
}

}  // namespace qt7::dbrefdoc
