// The examples use few of the language's options. These programs use all that data/commands has.
#include <map>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/text/format_text.h"
#include "tests/fuzz/readers.h"
#include "tests/fuzz/seeds.h"

namespace qt7::fuzz {
namespace {

constexpr int kPrograms = 2000, kCommandsInEach = 14;

// Something of every kind for the commands to work on.
constexpr char kStart[] = R"(QUALIFY/DIAMETER; TIP1, 4
V = 3
PL = GEOM/PLANE; 50, 70, +Z, 0,0,0, 100,0,0, 100,70,0, 0,70,0
DONE/;
LI = GEOM/2D_LINE; PL, 50, 0,0,-5, 0,1,0, 100,1,-5
DONE/;
CI = GEOM/CIRCLE; PL, INNER, 6, 30, 40, -5, 16
DONE/;
C2 = GEOM/CIRCLE; PL, INNER, 6, 40, 40, -5, 16
DONE/;
PT = GEOM/POINT; YES
MEASURE/; 0,40,-5, 1,0,0, 0
DONE/;
ARC = CAD/ARCV; , , , , 60, 40, 0, 36, 0, 0, 1
EDGE = CAD/LINE2PTS; , , , , 0, 0, 0, 120, 0, 0
)";
constexpr char kScanStart[] = R"(S = SCAN/START;
SCAN/SETUP; METRIC, PROFILE, OPEN
SCAN/REFERENCE; XY_PLANE, PLANE, 0, 0, 0, 0, 0, 1
SCAN/DIAMETER; 4, NO
PL = MEASURE/VALUES; 100, 120, 6, 0, -1, 0, YES
LI = MEASURE/VALUES; 95, 119, 6, 0, -1, 0, YES
CI = MEASURE/VALUES; 80, 110, 6, 0, -1, 0, YES
C2 = MEASURE/VALUES; 80, 90, 6, 0, 0, -1, YES
PT = MEASURE/VALUES; 100, 90, 6, 0, 0, -1, YES
)";
constexpr const char* kFeatures[] = {"PL", "LI", "CI", "C2", "PT", "XY_PLANE", "NEW"};
constexpr const char* kNames[] = {"NEW", "NEW", "V", "SCREEN", "ARC", "EDGE", "CI", "CAM", "TIP1"};
constexpr const char* kQuoted[] = {"\"\"", "\"NEW\"", "\"%d %s %f\"", "\"12 a\"", "\"%99999.99f\""};

struct Option {
  std::string name;
  Texts arguments;  // as their rows have them
  bool has_label = false, only_in_scan = false, only_in_alignment = false;
};

std::vector<Option> read_options(bool of_scans) {
  std::map<std::string, Option> known;  // by code, or by the name of the group
  std::string command;
  Option* option = nullptr;
  for (const std::string& row : lines_of(text_of(files("data/commands/{shared,*}.txt")))) {
    const auto parts = split_words(row);
    const Texts words(parts.begin(), parts.end());
    if (words.empty() || row[0] == '#') continue;
    if (words[0] == "command") {
      command = words[2];
    } else if (words[0] == "group") {
      *(option = &known[words[1]]) = {};
    } else if (row[0] != ' ') {
      option = &known[words[0]];
      option->name = command + "/" + (words[1] == "*" ? "" : words[1]);
      option->only_in_scan = contains(row, " only-in-scan ");
      option->only_in_alignment = contains(row, " 321 ");
      for (std::size_t n = 2; n < words.size() && words[n] != "|"; ++n)
        option->has_label |= words[n].size() == 1;
    } else if (words[0] == "label") {
      option->has_label = true;
    } else if (row.find(" :") != row.npos) {
      option->arguments.push_back(row.substr(2, row.find(" :") - 2) + " ");
    } else {
      option->arguments = option->arguments + known[words[words[0] == "as"]].arguments;
    }
  }
  std::vector<Option> options;
  for (const auto& [code, one] : known)
    if (!one.name.empty() && !may_wait(one.name) && !one.only_in_alignment &&
        one.only_in_scan == of_scans)
      options.push_back(one);
  return options;
}

std::string word_for(const std::string& row, Dice& dice) {
  const std::size_t begin = row.find('{') + 1;
  const std::string list = row.substr(begin, row.find('}') - begin);
  auto words = split_words(list);
  std::erase_if(words, [](std::string_view word) { return word[0] == '@' || word[0] >= 'a'; });
  return words.empty() ? "" : std::string(dice.one_of(words));
}

std::string argument_for(const std::string& row, Dice& dice) {
  if (row[1] != ' ' && dice.one_in(6)) return "";
  switch (row[0]) {
    case 'S':
      return word_for(row, dice);
    case 'F':
      return dice.one_of(kFeatures);
    case 'A':
    case 'N':
      return dice.one_of(kNames);
    case 'Q':
      return dice.one_of(kQuoted);
    case 'T':
      return "{\ntext\n}";
    default:
      return dice.one_in(5) ? awkward_number(dice) : std::to_string(dice.below(9));
  }
}

std::string command_for(const Option& option, Dice& dice) {
  std::string line = (option.has_label ? "NEW = " : "") + option.name + ";";
  for (const std::string& row : option.arguments) line += argument_for(row, dice) + ",";
  if (line.back() == ',') line.pop_back();
  const bool measures = contains(option.name, "GEOM/") || contains(option.name, "SHEET_METAL/") ||
                        (option.only_in_scan && option.has_label);
  line += measures ? "\nDONE/;\n" : "\n";
  return option.has_label && !option.only_in_scan ? line + "REPORT/FEATURE; NEW, XYZD, , SCREEN\n"
                                                  : line;
}

}  // namespace

Texts invented_programs(Dice& dice) {
  const std::vector<Option> options = read_options(false);
  Texts programs(kPrograms, kStart);
  for (std::string& program : programs)
    for (int n = 0; n < kCommandsInEach; ++n)  // an error leads to the next command
      program += format_text("ON_ERROR/ALL; N%d\n", n) + command_for(dice.one_of(options), dice) +
                 format_text("N%d = ON_ERROR/RESET;\n", n);
  return programs;
}

Texts invented_scans(Dice& dice) {
  constexpr int kScans = 60;
  const std::vector<Option> options = read_options(true);
  Texts scans(kScans, kScanStart);
  for (std::string& scan : scans)
    scan += command_for(dice.one_of(options), dice) + command_for(dice.one_of(options), dice) +
            "SCAN/END;\n";
  return scans;
}

}  // namespace qt7::fuzz
