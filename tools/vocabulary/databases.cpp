#include "tools/vocabulary/databases.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <set>
#include <tuple>

#include "qt7/foundation/language/database_records.h"

namespace qt7::vocabulary {

namespace fs = std::filesystem;

namespace {

constexpr int kUndocumentedText = 63;  // the reference leaves out options whose third text it is

template <typename Record>
void append(std::string& bytes, const Record& record) {
  bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
}

void append_padded(std::string& bytes, std::string_view text, size_t width) {
  bytes += text.substr(0, width - 1);
  bytes.append(width - std::min(text.size(), width - 1), '\0');
}

// Texts of one group without doubles; a text's number counts from 1.
class TextPool {
 public:
  int number(const std::string& text) {
    const auto [at, added] = numbers_.emplace(text, int(texts_.size()) + 1);
    if (added) texts_.push_back(text);
    return at->second;
  }
  void skip_to(size_t number, const std::string& text) {
    while (texts_.size() + 1 < number) texts_.emplace_back();
    texts_.push_back(text);
  }
  const std::vector<std::string>& texts() const { return texts_; }

 private:
  std::map<std::string, int> numbers_;
  std::vector<std::string> texts_;
};

// Gives every argument its record. Equal ones share it, but not boxes of words whose offered word
// follows the operator's last choice: those are shared within one command only.
class ArgumentRecords {
 public:
  explicit ArgumentRecords(const Vocabulary& vocabulary) {
    for (const auto& command : vocabulary.commands)
      for (const auto& option : command.options) {
        for (const auto& argument : option.arguments) reserve(argument);
        if (option.label_argument) reserve(*option.label_argument);
      }
  }
  int number(const Argument& argument, int command) {
    const bool follows = argument.type == 'S' && argument.default_setting >= 0;
    const auto key =
        std::make_tuple(follows ? command : -1, argument.record, argument.type, argument.mode,
                        argument.range_kind, argument.extension_rule, field_letter(argument),
                        argument.learn_letter, argument.capability, argument.first, argument.last,
                        argument.default_setting, argument.list_kind, argument.prompt);
    const auto known = numbers_.find(key);
    if (known != numbers_.end()) return known->second;
    int number = argument.record;
    if (!number) {
      while (reserved_.contains(next_)) ++next_;
      number = next_++;
    }
    numbers_.emplace(key, number);
    if (records_.size() < size_t(number)) records_.resize(number, unused());
    ArgRec& record = records_[number - 1];
    record.text_number = prompts_.number(argument.prompt);
    record.type = argument.type;
    record.empty_class = argument.mode;
    record.range_kind = argument.range_kind;
    record.extension_rule = argument.extension_rule;
    record.field_letter = field_letter(argument);
    record.learn_letter = argument.learn_letter;
    record.capability = argument.capability;
    record.first = argument.first;
    record.last = argument.last;
    record.default_setting = argument.default_setting;
    record.default_value = argument.list_kind;
    return number;
  }
  std::string bytes() const {
    std::string bytes;
    for (const auto& record : records_) append(bytes, record);
    return bytes;
  }
  const std::vector<std::string>& prompts() const { return prompts_.texts(); }

 private:
  void reserve(const Argument& argument) {
    if (argument.record) reserved_.insert(argument.record);
  }
  static ArgRec unused() {
    ArgRec record{};
    record.type = 'A';
    record.empty_class = 'H';
    record.range_kind = 'N';
    record.extension_rule = 'u';
    record.field_letter = 'K';
    record.learn_letter = record.capability = ' ';
    record.default_setting = -1;
    return record;
  }
  using Key = std::tuple<int, int, char, char, char, char, char, char, char, int, int, int, int,
                         std::string>;
  std::map<Key, int> numbers_;
  std::set<int> reserved_;
  int next_ = 1;
  std::vector<ArgRec> records_;
  TextPool prompts_;
};

class Writer {
 public:
  Writer(const fs::path& data, const fs::path& root, Problems& problems)
      : data_(data), root_(root), problems_(problems) {}

  void run();

 private:
  void command_records(const Vocabulary& vocabulary);
  void switch_records(const Vocabulary& vocabulary);
  void servo_records();
  void language_files(const Language& language);
  void text_file(const Language& language, const char* name, const std::vector<std::string>& texts);
  void reserved_names(const Language& language);
  void file(const fs::path& name, const std::string& bytes) {
    write_bytes(root_ / name, bytes, problems_);
  }
  std::string letter_file(const Language& language, const char* name) {
    return std::string("u/qt7/database/") + language.letter + name + ".data";
  }

  const fs::path data_, root_;
  Problems& problems_;
  struct Word {
    int16_t text_id;
    char kind;
    std::string word;
  };
  std::vector<Word> words_;
  std::vector<std::string> prompts_, switch_slots_, default_names_;
  TextPool hints_;
  std::vector<std::string> labels20_, labels80_, reference_, errors_, titles_, servo_;
};

void Writer::run() {
  const Vocabulary vocabulary = read_vocabulary(data_, problems_);
  labels20_ = read_texts(data_ / "texts/labels20.txt", 1, 79, problems_);
  labels80_ = read_texts(data_ / "texts/labels80.txt", 1, 79, problems_);
  reference_ = read_texts(data_ / "texts/reference.txt", 1, 79, problems_);
  errors_ = read_texts(data_ / "texts/errors.txt", 0, 79, problems_);
  titles_ = read_texts(data_ / "texts/titles.txt", 0, 60, problems_);
  std::vector<Language> languages(1);
  if (fs::exists(data_ / "languages"))
    for (const auto& entry : fs::directory_iterator(data_ / "languages"))
      languages.push_back(read_language(entry.path(), problems_));
  if (!problems_.none()) return;

  default_names_ = vocabulary.default_names;
  command_records(vocabulary);
  switch_records(vocabulary);
  servo_records();
  for (const auto& language : languages) language_files(language);
}

void Writer::command_records(const Vocabulary& vocabulary) {
  ArgumentRecords arguments(vocabulary);
  std::string commands, options;
  int16_t option_count = 0;
  const auto text_id = [&](char kind, const std::string& word) {
    words_.push_back({int16_t(words_.size() + 1), kind, word});
    return words_.back().text_id;
  };
  hints_.skip_to(kUndocumentedText, "not in the reference");
  for (const auto& command : vocabulary.commands) {
    CommandRec record{};
    record.name = command.word;
    record.text_id = text_id('c', command.word);
    record.list_flags = command.word[0] == '*' ? 0 : command.lists;
    record.first_option = command.options.empty() ? 0 : option_count;
    record.option_count = int16_t(command.options.size());
    record.hint_text = hints_.number(command.hint);
    record.label_text = hints_.number(command.label);
    record.number = int16_t(command.number);
    append(commands, record);
    for (const auto& option : command.options) {
      OptionRec row{};
      row.name = option.word;
      row.text_id = text_id('o', option.word);
      row.code = option.code;
      row.kind = option.kind;
      row.option_class = option.option_class;
      row.flags = option.flags;
      row.lists = option.lists;
      row.placement = option.placement;
      row.controller = option.controller;
      row.manual_group = option.group;
      row.measured_kind = option.measured_kind;
      row.kind_letter = option.kind_letter;
      row.older_language = option.older;
      row.argument_count = int16_t(option.arguments.size());
      for (size_t i = 0; i < option.arguments.size(); ++i)
        row.arguments[i] = int16_t(arguments.number(option.arguments[i], command.number));
      if (option.label_argument)
        row.label_argument = int16_t(arguments.number(*option.label_argument, command.number));
      row.hint_text = hints_.number(option.hint);
      row.label_text = hints_.number(option.label);
      row.third_text = option.undocumented ? kUndocumentedText : 0;
      const auto name =
          std::find(default_names_.begin(), default_names_.end(), option.default_name);
      if (option.default_name == "?")
        row.default_name = -1;
      else if (name != default_names_.end())
        row.default_name = int16_t(name - default_names_.begin());
      append(options, row);
      ++option_count;
    }
  }
  file("u/qt7/database/DBcom.data", commands);
  file("u/qt7/database/DBopt.data", options);
  file("u/qt7/database/DBargs.data", arguments.bytes());
  prompts_ = arguments.prompts();
}

void Writer::switch_records(const Vocabulary& vocabulary) {
  TextPool slots;
  std::string numbers;
  const int last = vocabulary.switches.empty() ? 0 : vocabulary.switches.rbegin()->first;
  for (int n = 1; n <= last; ++n) {
    const auto at = vocabulary.switches.find(n);
    append(numbers, int16_t(slots.number(at == vocabulary.switches.end() ? "." : at->second)));
  }
  file("u/qt7/database/DBswitch.data", numbers);
  switch_slots_ = slots.texts();
}

// Rows "text NUMBER TEXT" and "error NUMBER DISPLAY PROCESS AXIS TEXT-NUMBER".
void Writer::servo_records() {
  constexpr int kErrors = 328;  // 41 status bytes of 8 bits
  constexpr int16_t kStopsTheRun = 2;
  struct Record {
    int16_t display_manual, display_auto, process_manual, process_auto, byte, bit, axis, text;
  };
  std::vector<Record> records;
  for (int16_t n = 0; n < kErrors; ++n)
    records.push_back({1, 1, kStopsTheRun, kStopsTheRun, int16_t(n / 8), int16_t(n % 8), 0, 0});
  read_rows(data_ / "texts/servo.txt", problems_, [&](const Place& place, std::string_view line) {
    const auto words = words_of(line);
    std::array<long, 5> numbers{};
    const bool text = words[0] == "text" && words.size() > 2;
    const bool error = words[0] == "error" && words.size() == 6;
    bool good = text || error;
    for (size_t i = 0; good && i < (text ? 1 : numbers.size()); ++i)
      good = to_number(words[i + 1], numbers[i]);
    if (!good || numbers[0] < 0 || numbers[0] >= kErrors)
      return problems_.add(place,
                           "expected: text NUMBER TEXT or error NUMBER DISPLAY PROCESS AXIS TEXT");
    if (text) {
      if (servo_.size() <= size_t(numbers[0])) servo_.resize(numbers[0] + 1);
      servo_[numbers[0]] = std::string(words[2].data(), line.data() + line.size());
      return;
    }
    if (numbers[4] <= 0 || size_t(numbers[4]) >= servo_.size() || servo_[numbers[4]].empty())
      return problems_.add(place, "there is no text " + std::to_string(numbers[4]) + " above");
    Record& record = records[numbers[0]];
    record.display_manual = record.display_auto = int16_t(numbers[1]);
    record.process_manual = record.process_auto = int16_t(numbers[2]);
    record.axis = int16_t(numbers[3]);
    record.text = int16_t(numbers[4]);
  });
  std::string bytes;
  for (const auto& record : records) append(bytes, record);
  file("u/qt7/database/DBservo.data", bytes);
}

void Writer::language_files(const Language& language) {
  std::string names, prompts, switches, defaults;
  for (const auto& word : words_) {
    ComOptName name{};
    name.text_id = word.text_id;
    name.kind = word.kind;
    name.name = language.translated(word.kind == 'c' ? "commands" : "options", word.word);
    append(names, name);
  }
  for (const auto& prompt : prompts_)
    append_padded(prompts, language.translated("arguments", prompt), 40);
  for (const auto& word : switch_slots_)
    append_padded(switches, language.translated("switches", word), 25);
  for (const auto& name : default_names_) defaults += name + "\n";
  file(letter_file(language, "comopt"), names);
  file(letter_file(language, "args"), prompts);
  file(letter_file(language, "switch"), switches);
  file(std::string("u/qt7/def_data/misc/") + language.letter + "defnames", defaults);
  text_file(language, "text", hints_.texts());
  text_file(language, "80", labels80_);
  text_file(language, "20", labels20_);
  text_file(language, "db", reference_);
  text_file(language, "title", titles_);
  // Texts held in memory are counted from 0, so record n of the errors belongs to code -n.
  text_file(language, "errmsg", errors_);
  text_file(language, "servo", servo_);
  reserved_names(language);
}

void Writer::text_file(const Language& language, const char* name,
                       const std::vector<std::string>& texts) {
  std::string bytes;
  append(bytes, int32_t(texts.size()));
  for (const auto& text : texts) bytes += language.translated("texts", text) + "\n";
  file(letter_file(language, name), bytes);
}

// Rows "group NUMBER NAME" and "extension NUMBER NAME".
void Writer::reserved_names(const Language& language) {
  std::array<std::string, 20> groups;
  std::array<std::string, 134> extensions;
  read_rows(data_ / "texts/reserved.txt", problems_,
            [&](const Place& place, std::string_view line) {
              const auto words = words_of(line);
              long number;
              const bool group = words[0] == "group";
              if (words.size() != 3 || (!group && words[0] != "extension") ||
                  !to_number(words[1], number) || number < 0 || number >= (group ? 20 : 134) ||
                  words[2].size() > (group ? 24 : 9))
                return problems_.add(place, "expected: group 0-19 NAME or extension 0-133 NAME");
              (group ? groups[number] : extensions[number]) = words[2];
            });
  std::string bytes;
  for (const auto& name : groups) append_padded(bytes, language.translated("switches", name), 25);
  for (const auto& name : extensions)
    append_padded(bytes, language.translated("switches", name), 10);
  file(letter_file(language, "rsv"), bytes);
}

}  // namespace

void write_databases(const fs::path& data, const fs::path& root, Problems& problems) {
  Writer(data, root, problems).run();
}

}  // namespace qt7::vocabulary
