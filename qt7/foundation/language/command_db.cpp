// The vocabulary of the part-program language, and loading of everything that belongs to it.
#include "qt7/foundation/language/command_db.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_array.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/reserved_names.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"

namespace qt7 {

int dberr = 0;
int COMM_ID = 0;

namespace {

constexpr std::size_t kShortestWord = 4;
constexpr std::string_view kShortCommands[] = {"DXF", "VDA", "CAD"};
constexpr std::size_t kLongestDefaultName = 16;
constexpr std::size_t kMostDefaultNames = 150;
constexpr int kMostCommands = 32767;  // what a record can number

constexpr int32_t kPseudoCommands[] = {op::kTextAssignment, op::kNumberAssignment, op::kDeleted,
                                       op::kComment, op::kKeptLine};

// Where the option with this code stands, and which command it belongs to.
struct OptionPlace {
  int32_t code;
  int option;
  int command;  // position, -1 for none
};

struct CommandDb {
  bool loaded = false;
  std::vector<CommandRec> commands;  // by name
  std::vector<OptionRec> options;    // those of one command stand together, by name
  std::vector<int> SortCmdId;        // command number -> position, -1 for none
  std::vector<OptionPlace> by_code;
  std::vector<std::string> default_names;
  const OptionPlace* last_found = nullptr;
  std::optional<int32_t> last_missed;  // assignments have none
};
CommandDb db;

// The command's options, as far as the file has them.
struct Block {
  int first, end;
};
Block options_of(const CommandRec& command) {
  if (command.first_option < 0 || command.first_option >= option_count()) return {0, 0};
  const int room = option_count() - command.first_option;
  return {command.first_option,
          command.first_option + std::clamp<int>(command.option_count, 0, room)};
}

template <typename Record>
void rename_first(std::vector<Record>& records, const ComOptName& name) {
  const auto found = std::find_if(records.begin(), records.end(), [&name](const Record& record) {
    return record.text_id == name.text_id;
  });
  if (found != records.end()) found->name = name.name.view();
}

int read_vocabulary() {
  std::vector<ComOptName> names;
  if (const int bad = read_record_array("_comopt.data", names)) return bad;
  if (const int bad = read_record_array("DBcom.data", db.commands)) return bad;
  if (const int bad = read_record_array("DBopt.data", db.options)) return bad;
  for (const ComOptName& name : names) {
    if (name.kind == 'c') rename_first(db.commands, name);
    if (name.kind == 'o') rename_first(db.options, name);
  }
  return kOk;
}

template <typename Iterator>
void sort_by_name(Iterator first, Iterator last) {
  std::stable_sort(first, last,
                   [](const auto& a, const auto& b) { return a.name.view() < b.name.view(); });
}

void sort_commands() {
  sort_by_name(db.commands.begin(), db.commands.end());
  db.SortCmdId.assign(std::min<std::size_t>(db.commands.size(), kMostCommands), -1);
  for (std::size_t position = 0; position < db.commands.size(); ++position) {
    const int number = db.commands[position].number;
    if (number >= 0 && number < static_cast<int>(db.SortCmdId.size()))
      db.SortCmdId[number] = static_cast<int>(position);
  }
}

void sort_options() {
  std::vector<int> owner(db.options.size(), -1);
  for (int position = 0; position < command_count(); ++position) {
    const Block block = options_of(db.commands[position]);
    sort_by_name(db.options.begin() + block.first, db.options.begin() + block.end);
    std::fill(owner.begin() + block.first, owner.begin() + block.end, position);
  }
  for (int i = 0; i < option_count(); ++i) db.by_code.push_back({db.options[i].code, i, owner[i]});
  std::stable_sort(db.by_code.begin(), db.by_code.end(),
                   [](const OptionPlace& a, const OptionPlace& b) { return a.code < b.code; });
}

// An installation without this file has no default names.
int read_default_names() {
  std::string path, bytes;
  if (f_FileExists("_defnames", kMiscFile, 0, path) != kOk) return kOk;
  if (const int bad = read_file(path, bytes)) return bad;
  for (const std::string_view line : split_lines(bytes)) {
    if (db.default_names.size() == kMostDefaultNames) break;
    const std::string_view name = line.substr(0, kLongestDefaultName);
    db.default_names.emplace_back(name.substr(0, name.find(' ')));
  }
  return kOk;
}

int read_texts() {
  for (const TextKind kind : {kTextGeneral, kText80, kText20, kText20English, kTextDb}) {
    if (kind == kText20English && language_letter() == 'e') continue;
    if (const int bad = OpenTextKind(kind)) return bad;
  }
  return kOk;
}

int InitAll() {
  const auto sort_commands_step = [] { return sort_commands(), kOk; };
  const auto sort_options_step = [] { return sort_options(), kOk; };
  // The error texts come first: they say what is wrong with the others.
  int (*const steps[])() = {InitErrorDb,  read_vocabulary,  sort_commands_step, InitArgDb,
                            InitSwitchDb, InitServoErrorDb, read_texts,         read_default_names,
                            InitRsvData,  sort_options_step};
  for (const auto step : steps)
    if (const int bad = step()) return bad;
  return kOk;
}

void freeall() {
  db = {};
  FreeArgDb();
  FreeSwitchDb();
  FreeErrorDb();
  FreeServoErrorDb();
  for (const TextKind kind : {kTextGeneral, kText80, kText20, kTextDb, kText20English})
    CloseTextKind(kind);
  FreeRsvData();
}

const OptionPlace* find_option(int32_t code) {
  dberr = 0;
  if (db.last_found && db.last_found->code == code) return db.last_found;
  if (db.last_missed == code) return dberr = kErrOptionNumber, nullptr;
  const auto found = std::lower_bound(
      db.by_code.begin(), db.by_code.end(), code,
      [](const OptionPlace& place, int32_t wanted) { return place.code < wanted; });
  if (found != db.by_code.end() && found->code == code) return db.last_found = &*found;
  db.last_missed = code;
  dberr = kErrOptionNumber;
  return nullptr;
}

// The n-th command whose name begins so. any tells whether there was one at all.
const CommandRec* nth_command(std::string_view start, int n, bool& any) {
  any = false;
  for (const CommandRec& command : db.commands) {
    if (!command.name.view().starts_with(start)) continue;
    any = true;
    if (n-- == 0) return &command;
  }
  return nullptr;
}

}  // namespace

int OpenDb() {
  if (db.loaded) return kOk;
  dberr = 0;
  const int result = InitAll();
  db.loaded = true;
  if (result != kOk) CloseDb();
  dberr = result;
  return result;
}

int CloseDb() {
  if (db.loaded) freeall();
  return kOk;
}

int command_count() { return static_cast<int>(db.commands.size()); }
int option_count() { return static_cast<int>(db.options.size()); }

const CommandRec* command_at(int position) {
  return position >= 0 && position < command_count() ? &db.commands[position] : nullptr;
}

const OptionRec* option_at(int position) {
  return position >= 0 && position < option_count() ? &db.options[position] : nullptr;
}

const CommandRec* GetComNameCount(std::string_view name, int n) {
  dberr = 0;
  const bool short_command = std::find(std::begin(kShortCommands), std::end(kShortCommands),
                                       name) != std::end(kShortCommands);
  if (name.size() < kShortestWord && !short_command) {
    dberr = kErrWordTooShort;
    return nullptr;
  }
  bool any;
  const CommandRec* found = nth_command(name, n, any);
  if (!any && name.size() > kShortestWord)
    found = nth_command(name.substr(0, kShortestWord), n, any);
  if (found)
    COMM_ID = found->number;
  else
    dberr = kErrNoCommand;
  return found;
}

const CommandRec* GetComName(std::string_view name) { return GetComNameCount(name, 0); }

int GetComId(std::string_view name) {
  const CommandRec* command = GetComName(name);
  return command ? command->number : -1;
}

int GetComPosInArray(int number) {
  dberr = 0;
  if (number >= 0 && number < static_cast<int>(db.SortCmdId.size()) && db.SortCmdId[number] >= 0)
    return db.SortCmdId[number];
  dberr = kErrCommandNumber;
  return -1;
}

const CommandRec* GetComRec(int number) { return command_at(GetComPosInArray(number)); }

const OptionRec* GetFirstOpt(int number) {
  const CommandRec* command = GetComRec(number);
  if (!command) return nullptr;
  const OptionRec* option = option_at(command->first_option);
  if (!option) dberr = kErrOptionNumber;
  return option;
}

const OptionRec* GetOptRec(int number, std::string_view name) {
  if (const CommandRec* command = GetComRec(number)) {
    const Block block = options_of(*command);
    for (int i = block.first; i < block.end; ++i)
      if (db.options[i].name.view().starts_with(name)) return &db.options[i];
  }
  dberr = kErrOptionNumber;
  return nullptr;
}

const OptionRec* GetOptId(int32_t code) {
  const OptionPlace* place = find_option(code);
  return place ? &db.options[place->option] : nullptr;
}

int GetDefName(int32_t code, std::string& name) {
  name.clear();
  const OptionRec* option = GetOptId(code);
  if (!option) return kErrOptionNumber;
  const int index = option->default_name;
  if (index == 0 || index >= static_cast<int>(db.default_names.size())) return 0;
  if (index < 0) {
    name = "?";
    return option->label_argument;
  }
  const ArgRec* label = GetArgRec(option->label_argument);
  if (!label) return kErrArgumentNumber;
  name = db.default_names[index];
  return label->type == 'F' ? 0 : label->default_value;
}

bool IsCmdInDB(int32_t code) {
  return std::find(std::begin(kPseudoCommands), std::end(kPseudoCommands), code) ==
         std::end(kPseudoCommands);
}

std::string GetCmdOptStr(int32_t code) {
  if (code == op::kTextAssignment) return "STRING ASSIGNMENT";
  if (code == op::kNumberAssignment) return "NUMERIC ASSIGNMENT";
  if (!IsCmdInDB(code)) return {};
  const OptionPlace* place = find_option(code);
  if (!place) return "?;";
  std::string option = db.options[place->option].name.str();
  if (option.starts_with('*')) option.clear();
  if (place->command < 0) return "?" + option + ";";
  return db.commands[place->command].name.str() + "/" + option + ";";
}

bool IsMacroAMeasuredFeature(int& kind, int32_t& code) {
  const OptionRec* option = GetOptId(code);
  if (!option || (option->measured_kind != 1 && option->measured_kind != 2)) return false;
  const bool first = option->measured_kind == 1;
  kind = first ? 17 : 41;
  code -= first ? 3000 : 4000;
  return true;
}

}  // namespace qt7
