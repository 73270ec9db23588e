// Rules that the programs rely on: most of these faults would end one of them at run time.
#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>
#include <set>

#include "qt7/foundation/language/proposals.h"
#include "qt7/foundation/option_codes.h"
#include "tools/vocabulary/vocabulary.h"

namespace qt7::vocabulary {

namespace {

bool can_be_proposed(const Argument& argument) {
  if (argument.default_setting == proposal::kNone) return true;
  if (argument.type == 'S') return argument.default_setting <= argument.last - argument.first;
  return !std::strchr("QT", argument.type);
}

void check_argument(const Argument& argument, const Vocabulary& vocabulary, Problems& problems) {
  const auto fail = [&](const std::string& what) { problems.add(argument.place, what); };
  if (!can_be_proposed(argument)) fail("this can't be proposed for such an argument");
  if (argument.type == 'S') {
    if (!argument.first) return fail("a switch argument needs its words");
    if (argument.first < kFirstColorSwitch)
      for (int n = argument.first; n <= argument.last; ++n)
        if (!vocabulary.switches.contains(n)) {
          fail("switch word " + std::to_string(n) + " has no text");
          break;
        }
    if (field_letter(argument) == 'S' && argument.last - argument.first >= 10)
      fail("a box shows at most 10 words: use field=I");
  }
  if (!std::strchr("FIKLPQSTWai", field_letter(argument))) fail("unknown field letter");
  if (!std::strchr(" DEY", argument.learn_letter)) fail("unknown learn letter");
  if (!std::strchr(" XPTWCow", argument.capability)) fail("unknown capability letter");
}

// What the argument screen can show and a learned command can hold.
void check_fields(const Option& option, Problems& problems) {
  const auto fail = [&](const std::string& what) { problems.add(option.place, what); };
  std::map<char, int> fields;
  int bytes = 0, offered = 0;
  const auto count = [&](const Argument& argument) {
    if (argument.learn_letter == 'Y') return;
    const char letter = field_letter(argument);
    ++fields[letter];
    ++offered;
    bytes += letter == 'Q' || letter == 'T' ? 80 : 25;
  };
  if (option.label_argument) count(*option.label_argument);
  for (const auto& argument : option.arguments) count(argument);
  if (option.arguments.size() > 20) fail("more than 20 arguments");
  if (offered > 20) fail("label and offered arguments are more than 20 (hide some: learn=Y)");
  if (fields['Q'] > 3) fail("more than 3 quoted fields (use field=K)");
  if (fields['S'] + fields['i'] > 11) fail("more than 11 boxes of words (use field=I)");
  if (fields['a'] > 3) fail("more than 3 rows of letters");
  if (fields['T'] > 1) fail("more than 1 text field");
  if (bytes > 524) fail("offered values take " + std::to_string(bytes) + " bytes, 524 fit");
}

bool one_begins_other(std::string_view a, std::string_view b) {
  return a.starts_with(b) || b.starts_with(a);
}

void check_words(const Vocabulary& vocabulary, Problems& problems) {
  const auto& commands = vocabulary.commands;
  for (size_t i = 0; i < commands.size(); ++i) {
    const auto& command = commands[i];
    const auto fail = [&](const std::string& what) { problems.add(command.place, what); };
    if (command.number != int(i)) {
      fail("command number " + std::to_string(command.number) + " exists already");
      return;
    }
    const auto& word = command.word;
    if (word.size() > 24) fail("a command word has at most 24 letters");
    if (word[0] == '*') {
      if (!command.options.empty()) fail("an unused number has no options");
      continue;
    }
    if (word.size() < 4 && word != "DXF" && word != "VDA" && word != "CAD")
      fail("a command word has at least 4 letters");
    if (command.label.empty() || command.hint.empty()) fail("name and hint are needed");
    for (size_t j = 0; j < i; ++j) {
      if (commands[j].word[0] == '*' || commands[j].word.substr(0, 4) != word.substr(0, 4))
        continue;
      if (commands[j].word == word) fail("command " + word + " exists already");
      for (const auto& mine : command.options)
        for (const auto& other : commands[j].options)
          if (one_begins_other(mine.word, other.word))
            problems.add(mine.place, word + "/" + mine.word + " can't be told from " +
                                         commands[j].word + "/" + other.word);
    }
  }
}

// New labels are such a name and the next free number, so "P" and "P1" would get in each other's
// way.
void check_default_names(const Vocabulary& vocabulary, Problems& problems) {
  const auto& names = vocabulary.default_names;
  std::set<std::string> all(names.begin(), names.end());
  for (const auto& command : vocabulary.commands)
    for (const auto& option : command.options) {
      std::string name = option.default_name;
      if (name.size() > 16) problems.add(option.place, "a default name has at most 16 letters");
      while (!name.empty() && std::isdigit(static_cast<unsigned char>(name.back()))) {
        name.pop_back();
        if (all.contains(name))
          problems.add(option.place, option.default_name + " looks like a number of " + name);
      }
    }
  if (names.size() > 150)
    problems.add(vocabulary.commands.back().place, "more than 150 default names");
}

}  // namespace

void check_vocabulary(const Vocabulary& vocabulary, Problems& problems) {
  check_words(vocabulary, problems);
  check_default_names(vocabulary, problems);
  std::map<int32_t, Place> codes;
  std::map<int, Argument> records;
  for (const auto& command : vocabulary.commands) {
    std::set<std::string> words;
    int on_palette = 0;
    for (const auto& option : command.options) {
      const auto fail = [&](const std::string& what) { problems.add(option.place, what); };
      if (!codes.emplace(option.code, option.place).second)
        fail("code " + std::to_string(option.code) + " exists already");
      if (!words.insert(option.word).second) fail("option " + option.word + " exists already");
      if (option.word.size() > 24) fail("an option word has at most 24 letters");
      if (option.label.empty() || option.hint.empty()) fail("name and hint are needed");
      if (option.hint.size() > 79 || option.label.size() > 39) fail("name or hint is too long");
      on_palette += option.lists & 1;
      if (std::strchr("DFL", option.kind_letter) && !option.label_argument)
        fail("its label needs a row: label TYPE : text");
      if (option.code == op::kEndofProgram && option.option_class != 6)
        fail("the end of a program: class 6");
      if ((option.code == op::kSubroutineEnd || option.code == op::kScanEnd ||
           option.code == op::kA321End) &&
          option.option_class != 11)
        fail("the end of a called program: class 11");
      check_fields(option, problems);
      for (const auto& argument : option.arguments) check_argument(argument, vocabulary, problems);
      if (option.label_argument) check_argument(*option.label_argument, vocabulary, problems);
    }
    if (on_palette > 30)
      problems.add(command.place, "more than 30 options on the palette (mark some: keyed)");
  }
}

}  // namespace qt7::vocabulary
