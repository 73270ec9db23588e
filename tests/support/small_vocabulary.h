// A small but complete set of command databases for a private tree, for tests that need a
// vocabulary of their own:
//
//   SmallVocabulary words;
//   words.option("LOOP", 20, "START", 9101, {{'I'}, {'R', 'H'}});
//   words.errors[45] = "Value missing";
//   words.write(tree);
//   ASSERT_EQ(OpenDb(), 0);
#pragma once
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "qt7/foundation/language/database_records.h"
#include "tests/support/private_tree.h"

namespace qt7::test {

struct SmallVocabulary {
  struct Argument {
    char type = 'I';
    char empty_class = 'u';
    char range_kind = 0;
    int16_t first = 0, last = 0;
    char extension_rule = 0;
    char field_letter = 0;  // L: the label of the option
  };

  std::map<int, std::string> texts, texts80, texts20, texts_db;  // by number, from 1
  std::map<int, std::string> errors;                             // by code without its sign
  std::map<int, std::string> servo_texts;                        // from 1
  std::map<int, std::string> switches;                           // from 1
  std::vector<ServoErrRec> servo_errors;
  std::map<int, std::string> command_names;  // in this language, by command number
  char letter = 'e';                         // of the language

  SmallVocabulary() {
    option("ENDOF", 0, "PROGRAM", 3301).option_class = kEndOfProgram;
    option("DONE", 1, "*DONE", 38199);
    errors[7] = "No such command";
    switches[1] = "OFF";
    switches[2] = "ON";
  }

  // The record can be changed further until the files are written.
  OptionRec& option(const std::string& command, int command_number, const std::string& name,
                    int32_t code, const std::vector<Argument>& arguments = {}) {
    commands_[command_number].name = command;
    OptionRec& record = commands_[command_number].options[code];
    record = {};
    record.name = name;
    record.code = code;
    record.argument_count = static_cast<int16_t>(arguments.size());
    for (std::size_t i = 0; i < arguments.size(); ++i) {
      const Argument& a = arguments[i];
      ArgRec argument = {};
      argument.type = a.type;
      argument.empty_class = a.empty_class;
      argument.range_kind = a.range_kind;
      argument.extension_rule = a.extension_rule;
      argument.field_letter = a.field_letter;
      argument.first = a.first;
      argument.last = a.last;
      arguments_.push_back(argument);
      record.arguments[i] = static_cast<int16_t>(arguments_.size());
    }
    return record;
  }

  void write(const PrivateTree& tree) const {
    const std::string folder = "/u/qt7/database/", own = folder + letter;
    std::string commands, options;
    int16_t first = 0;
    const int count = commands_.rbegin()->first + 1;
    for (int number = 0; number < count; ++number) {
      CommandRec record = {};
      record.name = "*" + std::to_string(number);  // a number that no command has
      record.number = record.text_id = static_cast<int16_t>(number);
      const auto command = commands_.find(number);
      if (command != commands_.end()) {
        record.name = command->second.name;
        record.first_option = first;
        record.option_count = static_cast<int16_t>(command->second.options.size());
        first = static_cast<int16_t>(first + record.option_count);
        for (const auto& [code, option] : command->second.options) append(options, option);
      }
      append(commands, record);
    }
    tree.write(folder + "DBcom.data", commands);
    tree.write(folder + "DBopt.data", options);
    std::string names;
    for (const auto& [number, name] : command_names)
      append(names, ComOptName{static_cast<int16_t>(number), 'c', FixedText<25>(name)});
    tree.write(own + "comopt.data", names);
    std::string arguments, slots, words;
    for (const ArgRec& record : arguments_) append(arguments, record);
    tree.write(folder + "DBargs.data", arguments);
    tree.write(own + "args.data", "");
    if (!std::filesystem::exists(tree(own + "rsv.data")))
      tree.write(own + "rsv.data", std::string(20 * 25 + 134 * 10, '\0'));  // no reserved names
    for (int16_t n = 1; !switches.empty() && n <= switches.rbegin()->first; ++n) {
      append(slots, n);
      const auto word = switches.find(n);
      append(words, FixedText<kSwitchTextSize>(word == switches.end() ? "" : word->second));
    }
    tree.write(folder + "DBswitch.data", slots);
    tree.write(own + "switch.data", words);
    std::string servo;
    for (const ServoErrRec& record : servo_errors) append(servo, record);
    tree.write(folder + "DBservo.data", servo);
    tree.write(own + "servo.data", numbered_lines(servo_texts, 0));
    tree.write(own + "errmsg.data", numbered_lines(errors, 0));
    tree.write(own + "text.data", numbered_lines(texts, 1));
    tree.write(own + "80.data", numbered_lines(texts80, 1));
    tree.write(own + "20.data", numbered_lines(texts20, 1));
    tree.write(own + "db.data", numbered_lines(texts_db, 1));
  }

  static std::string numbered_lines(const std::map<int, std::string>& lines, int first) {
    const int last = lines.empty() ? first - 1 : lines.rbegin()->first;
    std::string bytes;
    append(bytes, int32_t{last - first + 1});
    for (int n = first; n <= last; ++n) {
      const auto line = lines.find(n);
      bytes += (line == lines.end() ? "" : line->second) + "\n";
    }
    return bytes;
  }

  template <typename Record>
  static void append(std::string& bytes, const Record& record) {
    bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
  }

 private:
  struct Command {
    std::string name;
    std::map<int32_t, OptionRec> options;
  };
  std::map<int, Command> commands_;
  std::vector<ArgRec> arguments_;
};

}  // namespace qt7::test
