// The part-program language as its tables describe it: commands, options, arguments and words.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "tools/vocabulary/table_file.h"

namespace qt7::vocabulary {

struct Argument {
  Place place;
  char type = 0;    // how the value is checked
  char mode = 'u';  // u required, H optional, L left to the operator, A computed
  char range_kind = 'S';
  char extension_rule = 'u';
  char field_letter = 0;  // 0: follows from the type
  char learn_letter = ' ';
  char capability = ' ';
  int first = 0, last = 0;  // switch words or range entries
  int default_setting = -1;
  int list_kind = 0;
  int record = 0;  // fixed record number, 0: any
  std::string prompt;
};

struct Option {
  Place place;
  int32_t code = 0;
  std::string word;  // "*": the command's empty option
  std::string label, hint;
  uint8_t kind = 0, option_class = 0, flags = 0, lists = 7, placement = 0, controller = 0;
  uint8_t group = 0, measured_kind = 0, older = 0;
  char kind_letter = ' ';
  bool undocumented = false;
  std::vector<Argument> arguments;
  std::optional<Argument> label_argument;
  std::string default_name;  // of what the label names; "?" asks the argument defaults
  int32_t same_as = 0;       // takes label and arguments of the option with this code
};

struct Command {
  Place place;
  int number = 0;
  std::string word;  // "*": a number that is not in use
  std::string label, hint;
  uint8_t lists = 2;
  bool older = false;  // all its options belong to the older language
  std::vector<Option> options;
};

struct Vocabulary {
  std::vector<Command> commands;           // by number
  std::map<int, std::string> switches;     // "." in a place without a word
  std::vector<std::string> default_names;  // from 1; name 0 is never used
};

// Reads data/commands (shared.txt first) and data/texts/switches.txt, and checks every row.
Vocabulary read_vocabulary(const std::filesystem::path& data, Problems& problems);
void check_vocabulary(const Vocabulary& vocabulary, Problems& problems);

// The letter of the input field that an argument gets on the argument screen.
char field_letter(const Argument& argument);

inline constexpr int kFirstColorSwitch = 5000, kLastColorSwitch = 5149;
inline constexpr int kFirstPaperSwitch = 6000, kLastPaperSwitch = 6029;

}  // namespace qt7::vocabulary
