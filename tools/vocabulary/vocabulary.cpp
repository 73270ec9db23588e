#include "tools/vocabulary/vocabulary.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <set>

#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/language/proposals.h"
#include "qt7/foundation/language/recall_lists.h"
#include "tools/vocabulary/limits.h"

namespace qt7::vocabulary {

namespace fs = std::filesystem;

namespace {

struct Flag {
  const char* word;
  uint8_t Option::*field;
  uint8_t bits;
};
// What the words after an option's name mean.
constexpr Flag kOptionFlags[] = {
    {"acquires", &Option::kind, 1},
    {"measures", &Option::kind, 2},
    {"scans", &Option::kind, 4},
    {"previews", &Option::kind, 8},
    {"ends-program", &Option::option_class, 6},
    {"qualifies", &Option::option_class, 7},
    {"auto-move", &Option::option_class, 8},
    {"ends-called", &Option::option_class, 11},
    {"opens-block", &Option::option_class, 12},
    {"calls", &Option::option_class, 13},
    {"moves", &Option::flags, option_bit::kMoves},
    {"turns-wrist", &Option::flags, option_bit::kTurnsWrist},
    {"turns-table", &Option::flags, option_bit::kTurnsTable},
    {"moves-scanning", &Option::flags, option_bit::kMovesScanning},
    {"changes-tool", &Option::flags, option_bit::kChangesTool},
    {"hits", &Option::flags, option_bit::kHits},
    {"automatic", &Option::flags, option_bit::kAutomatic},
    {"all-20", &Option::lists, option_bit::kAllSlots},
    {"not-in-scan", &Option::placement, option_bit::kNotInScan},
    {"only-in-scan", &Option::placement, option_bit::kOnlyInScan},
    {"not-in-called", &Option::placement, option_bit::kNotInCalled},
    {"only-in-called", &Option::placement, option_bit::kOnlyInCalled},
    {"not-in-321", &Option::placement, option_bit::kNotInAlignment},
    {"only-in-321", &Option::placement, option_bit::kOnlyInAlignment},
    {"updates-probe", &Option::controller, option_bit::kUpdatesProbe},
    {"waits", &Option::controller, option_bit::kWaits},
    {"never-written", &Option::controller, option_bit::kNeverWritten},
    {"reports", &Option::controller, option_bit::kReports},
    {"filled", &Option::controller, option_bit::kFilled},
    {"contour", &Option::group, 1},
    {"321", &Option::group, 2},
    {"sheet-metal", &Option::group, 4},
    {"merge", &Option::group, 8},
    {"cad", &Option::group, 16},
};

class Reader {
 public:
  Reader(Vocabulary& vocabulary, Problems& problems) : out_(vocabulary), problems_(problems) {}

  void read_switches(const fs::path& file);
  void read_commands(const fs::path& file);
  void finish();

 private:
  struct WordList {  // an argument's words that have no number yet
    std::vector<std::string> words;
    Argument* argument;
    int command;
  };

  void fill_gaps();
  void copy_arguments();
  void row(const Place& place, std::string_view line);
  void command_row(const Place& place, std::string_view line);
  void option_row(const Place& place, std::string_view line);
  void argument_row(const Place& place, std::string_view line);
  bool parse_argument(const Place& place, std::string_view head, std::string_view prompt,
                      Argument& argument, int& repeat, std::string* default_name);
  void parse_words(const Place& place, std::string_view text, Argument& argument);
  void set_word(const Place& place, int number, std::string_view word);
  void set_limits(const Place& place, std::string_view token, size_t dots, Argument& argument);
  Option* option() { return in_option_ ? &out_.commands.back().options.back() : nullptr; }
  void fail(const Place& place, const std::string& what) { problems_.add(place, what); }

  Vocabulary& out_;
  Problems& problems_;
  std::map<std::string, std::vector<Argument>, std::less<>> groups_;
  std::vector<Argument>* group_ = nullptr;
  bool in_option_ = false;
  // Words without a fixed number are kept as text here until all fixed ones are known.
  std::vector<std::vector<std::string>> free_lists_;
};

void Reader::read_switches(const fs::path& file) {
  read_rows(file, problems_, [&](const Place& place, std::string_view line) {
    const auto words = words_of(line);
    long number;
    if (!to_number(words[0], number) || number < 1 || number >= kFirstColorSwitch)
      return fail(place, "a row begins with the number of its first word");
    for (size_t i = 1; i < words.size(); ++i) set_word(place, number + int(i) - 1, words[i]);
  });
}

void Reader::set_word(const Place& place, int number, std::string_view word) {
  if (word.size() > 24) fail(place, "a word has at most 24 letters: " + std::string(word));
  const auto [at, added] = out_.switches.emplace(number, word);
  if (!added && at->second != word)
    fail(place, "word " + std::to_string(number) + " is " + at->second + " already, not " +
                    std::string(word));
}

void Reader::read_commands(const fs::path& file) {
  group_ = nullptr;
  in_option_ = false;
  read_rows(file, problems_, [&](const Place& place, std::string_view line) { row(place, line); });
}

void Reader::row(const Place& place, std::string_view line) {
  if (line[0] == ' ' || line[0] == '\t') return argument_row(place, trimmed(line));
  group_ = nullptr;
  in_option_ = false;
  if (line.starts_with("command ")) return command_row(place, line.substr(8));
  if (line.starts_with("group ")) {
    const std::string name(trimmed(line.substr(6)));
    const auto [at, added] = groups_.emplace(name, std::vector<Argument>());
    if (!added) fail(place, "group " + name + " exists already");
    group_ = &at->second;
    return;
  }
  option_row(place, line);
}

void Reader::command_row(const Place& place, std::string_view line) {
  const auto parts = parts_of(line, '|');
  const auto words = words_of(parts[0]);
  Command command;
  command.place = place;
  long number = -1;
  if (parts.size() != 3 || words.size() < 2 || !to_number(words[0], number) || number < 0 ||
      number > 99)
    return fail(place, "expected: command NUMBER WORD | name | hint, with a number from 0 to 99");
  command.number = number;
  command.word = words[1];
  command.label = parts[1];
  command.hint = parts[2];
  for (size_t i = 2; i < words.size(); ++i)
    if (words[i] == "older")
      command.older = true, command.lists = 0;
    else
      fail(place, "unknown word: " + std::string(words[i]));
  out_.commands.push_back(std::move(command));
}

void Reader::option_row(const Place& place, std::string_view line) {
  const auto parts = parts_of(line, '|');
  const auto words = words_of(parts[0]);
  long code;
  if (parts.size() != 3 || words.size() < 2 || !to_number(words[0], code))
    return fail(place, "expected: CODE WORD flags | name | hint");
  if (out_.commands.empty()) return fail(place, "an option needs a command above it");
  Option option;
  option.place = place;
  option.code = int32_t(code);
  option.word = words[1];
  option.label = parts[1];
  option.hint = parts[2];
  if (out_.commands.back().older) {
    option.older = 1;
    option.lists = 0;
  }
  for (size_t i = 2; i < words.size(); ++i) {
    const auto word = words[i];
    const auto flag = std::find_if(std::begin(kOptionFlags), std::end(kOptionFlags),
                                   [&](const Flag& row) { return word == row.word; });
    long number;
    if (flag != std::end(kOptionFlags))
      option.*flag->field |= flag->bits;
    else if (word == "D" || word == "F" || word == "L")
      option.kind_letter = word[0];
    else if (word == "unlisted")
      option.lists &= ~7;
    else if (word == "keyed")  // on the keyboard list, not on the palette
      option.lists &= ~1;
    else if (word == "undocumented")
      option.undocumented = true;
    else if (word.starts_with("class=") && to_number(word.substr(6), number))
      option.option_class = number;
    else if (word.starts_with("measured=") && to_number(word.substr(9), number))
      option.measured_kind = number;
    else
      fail(place, "unknown word: " + std::string(word));
  }
  out_.commands.back().options.push_back(std::move(option));
  in_option_ = true;
}

void Reader::argument_row(const Place& place, std::string_view line) {
  const auto colon = line.find(" : ");
  auto head = trimmed(line.substr(0, colon));
  const auto prompt = colon == line.npos ? std::string_view() : trimmed(line.substr(colon + 3));

  const bool label = head.starts_with("label ");
  if (label) head = trimmed(head.substr(6));
  if (!group_ && !in_option_) return fail(place, "an argument needs an option above it");
  if (long code; head.starts_with("as ") && to_number(head.substr(3), code) && !group_) {
    option()->same_as = int32_t(code);
    return;
  }
  auto& list = group_ ? *group_ : option()->arguments;

  // A group's name stands for its arguments; a mark behind it holds for all of them.
  const auto first = words_of(head)[0];
  auto name = first;
  if (name.find_first_of("?~*") == name.size() - 1) name.remove_suffix(1);
  if (const auto group = groups_.find(name); group != groups_.end() && colon == line.npos) {
    for (Argument argument : group->second) {
      argument.place = place;
      int repeat = 1;
      const std::string mark(first.substr(name.size()));
      const std::string text = argument.type + mark + std::string(head.substr(first.size()));
      if (mark.empty() && head.size() == first.size()) {
        list.push_back(argument);
        continue;
      }
      if (parse_argument(place, text, std::string(argument.prompt), argument, repeat, nullptr))
        list.push_back(argument);
    }
    return;
  }

  Argument argument;
  argument.place = place;
  int repeat = 1;
  std::string default_name;
  if (!parse_argument(place, head, prompt, argument, repeat, label ? &default_name : nullptr))
    return;
  if (label) {
    if (group_ || option()->label_argument) return fail(place, "one label an option");
    argument.field_letter = 'L';
    option()->label_argument = argument;
    option()->default_name = default_name;
    return;
  }
  for (int i = 1; i <= repeat; ++i) {
    Argument next = argument;
    if (const auto hash = next.prompt.find('#'); hash != next.prompt.npos)
      next.prompt.replace(hash, 1, std::to_string(i));
    list.push_back(next);
  }
}

// A number or the place of a word as it stands, all else by its word.
bool parse_proposal(std::string_view text, Argument& argument) {
  constexpr int kHighestNumber = 9;
  const bool is_choice = argument.type == 'S';
  long number = 0;
  const bool is_plain =
      to_number(text, number) && number >= 0 &&
      (is_choice || (proposal::is_number_type(argument.type) && number <= kHighestNumber));
  argument.default_setting = is_plain ? number : proposal::code_of(argument.type, text);
  return argument.default_setting != proposal::kNone;
}

// "TYPE[mark] attributes": R? len 0..100 =8
bool Reader::parse_argument(const Place& place, std::string_view head, std::string_view prompt,
                            Argument& argument, int& repeat, std::string* default_name) {
  const auto bad = [&](const std::string& what) {
    fail(place, what);
    return false;
  };
  const auto brace = head.find('{');
  if (brace != head.npos) {
    const auto end = head.find('}', brace);
    if (end == head.npos) return bad("a word list ends with }");
    parse_words(place, head.substr(brace + 1, end - brace - 1), argument);
  }
  std::string plain(head.substr(0, brace));
  if (brace != head.npos) plain += head.substr(head.find('}', brace) + 1);
  const auto words = words_of(plain);
  const auto type = words[0];
  if (!std::strchr("ADFINQRSTXYZ", type[0]) || type.size() > 2)
    return bad("unknown argument type or group: " + std::string(type));
  if (argument.type != type[0]) {
    argument.type = type[0];
    argument.extension_rule = type[0] == 'F' ? 'N' : 'u';
    if (std::strchr("ADIQRXYZ", type[0])) argument.range_kind = 'N';  // no limits
  }
  if (type.size() == 2) {
    const auto mark = std::string_view("?~*").find(type[1]);
    if (mark == std::string_view::npos) return bad("unknown mark: " + std::string(type));
    argument.mode = "HLA"[mark];
  }
  argument.prompt = prompt;
  if (prompt.empty()) return bad("an argument needs a text");
  if (prompt.size() > 39) return bad("the text has over 39 letters");
  std::string_view list;
  for (size_t i = 1; i < words.size(); ++i) {
    const auto word = words[i];
    const auto equals = word.find('=');
    const auto key = word.substr(0, equals);
    const auto value = equals == word.npos ? std::string_view() : word.substr(equals + 1);
    long number = 0;
    const bool is_number = to_number(value, number);
    if (const auto dots = word.find(".."); dots != word.npos)
      set_limits(place, word, dots, argument);
    else if (word == "len" || word == "ang") {
      argument.range_kind = word == "len" ? 'C' : 'T';
      if (!argument.first && !argument.last) set_limits(place, "..", 0, argument);
    } else if (word == "free")
      argument.range_kind = argument.type == 'S' ? 's' : 'N';
    else if (word[0] == '=') {
      if (!parse_proposal(value, argument))
        return bad("nothing is proposed as " + std::string(word));
    } else if (key == "list" && !value.empty())
      list = value;
    else if (key == "of") {
      argument.list_kind = feature_kinds_entry(std::string(value).c_str());
      if (argument.list_kind < 0) return bad("unknown kinds of feature: " + std::string(value));
    } else if (key == "record" && is_number)
      argument.record = number;
    else if (word[0] == 'x' && to_number(word.substr(1), number))
      repeat = number;
    else if (key == "name" && default_name)
      *default_name = value;
    else if (value.size() == 1 && key == "ext")
      argument.extension_rule = value[0];
    else if (value.size() == 1 && key == "field")
      argument.field_letter = value[0];
    else if (value.size() == 1 && key == "learn")
      argument.learn_letter = value[0];
    else if (value.size() == 1 && key == "needs")
      argument.capability = value[0];
    else
      return bad("unknown word: " + std::string(word));
  }
  if (list.empty()) return true;
  argument.list_kind = argument.field_letter == 'P' ? list_of_file(list) : recall_list(list);
  return argument.list_kind >= 0 || bad("there is no list " + std::string(list));
}

void Reader::set_limits(const Place& place, std::string_view token, size_t dots,
                        Argument& argument) {
  const auto entry = [&](std::string_view text, double otherwise) {
    double value = otherwise;
    if (!text.empty() && std::from_chars(text.data(), text.data() + text.size(), value).ptr !=
                             text.data() + text.size())
      fail(place, "no number: " + std::string(text));
    const int found = limit_entry(value);
    if (found < 0) fail(place, "no entry in the table of limits: " + std::string(text));
    return found;
  };
  argument.first = entry(token.substr(0, dots), -9999999);
  argument.last = entry(token.substr(dots + 2), 9999999);
  if (argument.range_kind == 'N') argument.range_kind = 'S';
}

// "NO YES", "@250 NO YES" (these words have these numbers), "@561..584", "colors" or "papers".
void Reader::parse_words(const Place& place, std::string_view text, Argument& argument) {
  const auto words = words_of(text);
  if (words.empty()) return fail(place, "an empty word list");
  if (words[0] == "colors") {
    argument.first = kFirstColorSwitch;
    argument.last = kLastColorSwitch;
    return;
  }
  if (words[0] == "papers") {
    argument.first = kFirstPaperSwitch;
    argument.last = kLastPaperSwitch;
    return;
  }
  if (words[0][0] == '@') {
    const auto range = words[0].substr(1);
    const auto dots = range.find("..");
    long first = 0, last = 0;
    if (!to_number(range.substr(0, dots), first) ||
        (dots != range.npos && !to_number(range.substr(dots + 2), last)))
      return fail(place, "expected the first word's number behind @");
    argument.first = first;
    argument.last = dots != range.npos ? last : first + int(words.size()) - 2;
    for (size_t i = 1; i < words.size(); ++i) set_word(place, first + int(i) - 1, words[i]);
    return;
  }
  free_lists_.emplace_back(words.begin(), words.end());
  argument.first = -int(free_lists_.size());
}

// The programs find commands by number in one array, so a number that nobody uses gets a filler.
void Reader::fill_gaps() {
  std::set<int> numbers;
  for (const auto& command : out_.commands) numbers.insert(command.number);
  for (int n = 0; !numbers.empty() && n < *numbers.rbegin(); ++n)
    if (!numbers.contains(n)) {
      Command filler;
      filler.number = n;
      filler.word = "*";
      out_.commands.push_back(filler);
    }
  std::stable_sort(out_.commands.begin(), out_.commands.end(),
                   [](const Command& a, const Command& b) { return a.number < b.number; });
}

// Options that say "as CODE" get the arguments of that option in front of their own.
void Reader::copy_arguments() {
  std::map<int32_t, Option*> options;
  for (auto& command : out_.commands)
    for (auto& option : command.options) options[option.code] = &option;
  for (int depth = 0; depth < 3; ++depth)  // the other one may itself be "as" a third
    for (auto& [code, option] : options) {
      if (!option->same_as) continue;
      const auto other = options.find(option->same_as);
      if (other == options.end()) {
        fail(option->place, "there is no option " + std::to_string(option->same_as));
        option->same_as = 0;
        continue;
      }
      const Option& from = *other->second;
      if (from.same_as) continue;
      option->arguments.insert(option->arguments.begin(), from.arguments.begin(),
                               from.arguments.end());
      if (!option->label_argument) {
        option->label_argument = from.label_argument;
        option->default_name = from.default_name;
      }
      option->same_as = 0;
    }
}

// Gives free word lists the numbers of equal words in a row, or new ones above all fixed numbers.
void Reader::finish() {
  const int top = out_.switches.empty() ? 0 : out_.switches.rbegin()->first;
  int next = std::max(top, 899) + 1;
  std::vector<std::pair<int, int>> numbers;
  for (const auto& words : free_lists_) {
    const auto fits = [&](int first) {
      for (size_t i = 0; i < words.size(); ++i) {
        const auto at = out_.switches.find(first + int(i));
        if (at == out_.switches.end() || at->second != words[i]) return false;
      }
      return true;
    };
    int first = 0;
    for (const auto& [number, word] : out_.switches)
      if (word == words[0] && fits(number)) {
        first = number;
        break;
      }
    if (!first) {
      first = next;
      for (const auto& word : words) out_.switches.emplace(next++, word);
    }
    numbers.emplace_back(first, first + int(words.size()) - 1);
  }
  const auto settle = [&](Argument& argument) {
    if (argument.first >= 0) return;
    const auto [first, last] = numbers[-argument.first - 1];
    argument.first = first;
    argument.last = last;
  };
  fill_gaps();
  copy_arguments();
  out_.default_names = {"?"};
  for (auto& command : out_.commands)
    for (auto& option : command.options) {
      for (auto& argument : option.arguments) settle(argument);
      if (option.label_argument) settle(*option.label_argument);
      const auto& name = option.default_name;
      if (!name.empty() && name != "?" &&
          std::find(out_.default_names.begin(), out_.default_names.end(), name) ==
              out_.default_names.end())
        out_.default_names.push_back(name);
    }
}

}  // namespace

char field_letter(const Argument& argument) {
  if (argument.field_letter) return argument.field_letter;
  switch (argument.type) {
    case 'F':
      return 'F';
    case 'Q':
      return 'Q';
    case 'T':
      return 'T';
    case 'S':
      // A word of the operator's own must be typed.
      return argument.last - argument.first < 10 && argument.range_kind != 's' ? 'S' : 'I';
    default:
      return argument.list_kind ? 'I' : 'K';
  }
}

Vocabulary read_vocabulary(const fs::path& data, Problems& problems) {
  Vocabulary vocabulary;
  Reader reader(vocabulary, problems);
  reader.read_switches(data / "texts/switches.txt");
  std::set<fs::path> files;
  for (const auto& entry : fs::directory_iterator(data / "commands"))
    if (entry.path().extension() == ".txt" && entry.path().filename() != "shared.txt")
      files.insert(entry.path());
  if (fs::exists(data / "commands/shared.txt")) reader.read_commands(data / "commands/shared.txt");
  for (const auto& file : files) reader.read_commands(file);
  reader.finish();
  check_vocabulary(vocabulary, problems);
  return vocabulary;
}

}  // namespace qt7::vocabulary
