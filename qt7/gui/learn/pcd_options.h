// Which arguments a command's option has, as the learn screens and learned commands see them.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace qt7 {

struct ArgumentField {
  int16_t id;  // number of the argument record; 0 for assignments and comments
  char type;   // its input field; L: the label of what the command makes
};

struct OptionFields {
  uint8_t kind = 0;  // bits of OptionKind
  uint8_t flags = 0;
  uint8_t option_class = 0;
  uint8_t controller = 0;
  std::vector<ArgumentField> fields;  // the label first, when there is one
};

// False for an option that the command doesn't have.
bool find_option_fields(int command, int32_t code, OptionFields& option);

// "COMMAND/OPTION;"; empty for assignments, comments and unknown commands.
std::string command_text(int command, int32_t code);

}  // namespace qt7
