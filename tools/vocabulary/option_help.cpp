#include "tools/vocabulary/option_help.h"

#include <fstream>
#include <iterator>
#include <map>

#include "qt7/foundation/language/argument_limits.h"
#include "qt7/foundation/language/help_key.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::vocabulary {
namespace {

namespace fs = std::filesystem;

std::string contents(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

std::string shown(const std::string& word) { return word.starts_with('*') ? "" : word; }

std::string words_of(const Argument& argument, const Vocabulary& vocabulary) {
  if (argument.first == kFirstColorSwitch) return "the name of a colour";
  if (argument.first == kFirstPaperSwitch) return "the name of a paper";
  std::string words;
  for (int n = argument.first; n <= argument.last; ++n)
    if (const auto word = vocabulary.switches.find(n);
        word != vocabulary.switches.end() && word->second != ".")
      words += (words.empty() ? "" : ", ") + word->second;
  return argument.range_kind == 's' ? words + ", or another word" : words;
}

std::string number_of(const Argument& argument) {
  constexpr double kNoLimit = 9999999;
  std::string text = argument.type == 'I'         ? "a whole number"
                     : argument.range_kind == 'C' ? "a length"
                     : argument.range_kind == 'T' ? "an angle"
                                                  : "a number";
  // The limits of angles aren't in the operator's unit.
  if (argument.range_kind != 'S' && argument.range_kind != 'C') return text;
  const double least = kArgumentLimits[argument.first], most = kArgumentLimits[argument.last];
  const char* unit = argument.range_kind == 'C' ? " mm" : "";
  if (least > -kNoLimit) text += format_text(", at least %g%s", least, least ? unit : "");
  if (most < kNoLimit) text += format_text(", at most %g%s", most, unit);
  return text;
}

std::string kind_of(const Argument& argument, const Vocabulary& vocabulary) {
  switch (argument.type) {
    case 'S':
      return words_of(argument, vocabulary);
    case 'I':
    case 'R':
      return number_of(argument);
    case 'X':
    case 'Y':
    case 'Z':
      return "a coordinate, or a feature that has it";
    case 'F':
      return "the name of a feature";
    case 'N':
      return "the name of a file";
    case 'Q':
      return "a text";
    case 'T':
      return "lines of text";
    default:
      return "a name or word";
  }
}

const char* when_empty(const Argument& argument) {
  switch (argument.mode) {
    case 'H':
      return " May stay empty.";
    case 'L':
      return " Left empty, it is learned at the machine.";
    case 'A':
      return " Needed when the machine measures by itself.";
    default:
      return "";
  }
}

std::string page_of(const Command& command, const Option& option, const Vocabulary& vocabulary) {
  std::string page = (option.label_argument ? "NAME = " : "") + command.word + "/" +
                     shown(option.word) + ";\n" + option.label + ". " + option.hint + ".\n";
  if (option.label_argument || !option.arguments.empty()) page += '\n';
  if (option.label_argument) page += "NAME: " + option.label_argument->prompt + ".\n";
  for (int place = 0; const Argument& argument : option.arguments)
    page += format_text("%d. %s: %s.%s\n", ++place, argument.prompt.c_str(),
                        kind_of(argument, vocabulary).c_str(), when_empty(argument));
  return page;
}

std::string index_row(const std::string& key, const std::string& title) {
  return format_text("%-15s%s\n", key.c_str(), title.c_str());
}

}  // namespace

void write_option_help(const Vocabulary& vocabulary, const fs::path& written,
                       const fs::path& installed, Problems& problems) {
  std::multimap<std::string, const Command*> by_word;
  for (const Command& command : vocabulary.commands) by_word.emplace(command.word, &command);
  std::map<std::string, std::string> pages;
  std::string index = contents(written / "HELP.IDX") + index_row("COMMANDS", "* ALL COMMANDS");
  for (const auto& [word, command] : by_word)
    for (const Option& option : command->options) {
      const std::string key = help_key(word, option.word);
      const auto [at, is_new] = pages.emplace(key, contents(written / (key + ".HLP")));
      std::string& page = at->second;
      if (is_new && page.empty()) index += index_row(key, "    " + word + "/" + shown(option.word));
      page += (page.empty() ? "" : "\n") + page_of(*command, option, vocabulary);
    }
  for (const auto& [key, page] : pages) write_bytes(installed / (key + ".HLP"), page, problems);
  write_bytes(installed / "HELP.IDX", index, problems);
}

}  // namespace qt7::vocabulary
