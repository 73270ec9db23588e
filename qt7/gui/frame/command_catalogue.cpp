#include "qt7/gui/frame/command_catalogue.h"

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/life_cycle.h"

namespace qt7 {
namespace {

constexpr const char* kReportAxes = "XYZUVLMNIJKRDAFSTP";

std::vector<CatalogueCommand> catalogue;  // as the database sorts them, by name

CatalogueOption fixed_option(std::initializer_list<char> types) {
  CatalogueOption option;
  for (const char type : types) option.fields.emplace_back().type = type;
  return option;
}
CatalogueOption assignment = fixed_option({'L', 'A'}), comment = fixed_option({'A'});

std::string shown_name(std::string_view name) {
  return name.starts_with('*') ? std::string() : std::string(name);
}

int read_field(int number, FieldDescriptor& field) {
  const ArgRec* record = GetArgRec(number);
  if (!record) return dberr ? dberr : kErrArgumentNumber;
  field.id = static_cast<int16_t>(number);
  field.type = record->field_letter;
  field.name = argument_text(*record);
  mp(1, "      [%04d]  '%c'   %s\n", number, field.type ? field.type : ' ', field.name.c_str());
  if (field.type == 'S' || field.type == 'i')
    for (int word = record->first; word <= record->last; ++word) {
      field.words.push_back(GetSwitchANY(word));
      mp(1, "             [%2d] %s\n", word, field.words.back().c_str());
    }
  if (field.type == 'a') {
    field.letters = kReportAxes;
    mp(1, "             %s\n", field.letters.c_str());
  }
  return kOk;
}

CatalogueOption read_option(int16_t command, const OptionRec& record) {
  CatalogueOption option;
  option.command = command;
  option.option = record.code;
  option.name = shown_name(record.name.str());
  option.hint = GetTextPtr(kTextGeneral, record.hint_text);
  const uint8_t flags[] = {record.kind, record.option_class, record.flags, record.lists};
  std::copy(std::begin(flags), std::end(flags), option.flags);
  mp(1, " [%d] %s: %X %X %X\n", record.code, option.name.c_str(), flags[0], flags[1], flags[2]);
  mp(1, "    [%d] %s\n", record.code, option.name.c_str());

  std::vector<int> arguments(record.arguments,
                             record.arguments + std::clamp<int>(record.argument_count, 0, 20));
  const char kind = record.kind_letter;
  if ((kind == 'D' || kind == 'F' || kind == 'L') && record.label_argument > 0)
    arguments.insert(arguments.begin(), record.label_argument);
  for (const int number : arguments) {
    FieldDescriptor field;
    if (read_field(number, field) != kOk) break;
    option.fields.push_back(std::move(field));
  }
  return option;
}

bool by_name(const CatalogueEntry& a, const CatalogueEntry& b) { return a.name < b.name; }

int read_command(int number) {
  const CommandRec* record = GetComRec(number);
  if (!record) return dberr;
  const int place = GetComPosInArray(number);
  if (place < 0 || place >= static_cast<int>(catalogue.size())) return kErrCommandNumber;
  CatalogueCommand& command = catalogue[place];
  command.command = static_cast<int16_t>(number);
  command.name = shown_name(record->name.str());
  command.hint = GetTextPtr(kTextGeneral, record->hint_text);
  command.flags[3] = record->list_flags;
  mp(1, "[%d] %s\n", number, command.name.c_str());
  if (record->option_count <= 0) return kOk;
  const OptionRec* first = GetFirstOpt(number);
  if (!first) return dberr;
  for (int i = 0; i < record->option_count; ++i)
    command.options.push_back(read_option(command.command, first[i]));
  std::sort(command.options.begin(), command.options.end(), by_name);
  return kOk;
}

}  // namespace

int db_hook(int command, int result, int& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_FIN;
  if (command == QT_INIT) return db_init(result);
  if (command == QT_FIN) db_fin();
  return result;
}

int db_init(int status) {
  if (status) return status;
  OpenDb();
  const int result = dberr ? dberr : cmd_read();
  return result ? result : status;
}

void db_fin() {
  CloseDb();
  catalogue.clear();
}

int cmd_read() {
  catalogue.assign(static_cast<std::size_t>(command_count()), {});
  int result = kOk, number = 0;
  for (; number < command_count() && result == kOk; ++number) result = read_command(number);
  if (result == kErrCommandNumber) result = kOk;
  mp(1, "### cmd_read: num=%d  err=%d\n", number, result);
  return result;
}

CatalogueCommand* db_Cmd(int command) {
  if (command < 0 || command >= static_cast<int>(catalogue.size())) return nullptr;
  const int place = GetComPosInArray(command);
  return place < 0 || place >= static_cast<int>(catalogue.size()) ? nullptr : &catalogue[place];
}

CatalogueOption* db_Option(int command, int32_t code) {
  if (code == op::kTextAssignment || code == op::kNumberAssignment) return &assignment;
  if (code == op::kComment || code == op::kKeptLine) return &comment;
  CatalogueCommand* entry = db_Cmd(command);
  if (!entry || code == op::kDeleted) return nullptr;
  const auto found = std::find_if(entry->options.begin(), entry->options.end(),
                                  [code](const CatalogueOption& o) { return o.option == code; });
  return found == entry->options.end() ? nullptr : &*found;
}

std::string db_major(int command) {
  const CatalogueCommand* entry = db_Cmd(command);
  return entry ? entry->name : std::string();
}

std::string db_minor(int command, int32_t code) {
  const CatalogueOption* option = db_Option(command, code);
  return option ? option->name : std::string();
}

std::string db_llf(int command, int32_t code) {
  const CatalogueCommand* entry = db_Cmd(command);
  if (!entry || code == op::kTextAssignment || code == op::kNumberAssignment ||
      code == op::kComment || code == op::kKeptLine || code == op::kDeleted)
    return {};
  return entry->name + "/" + db_minor(command, code) + ";";
}

int db_majorid(std::string_view name) {
  for (int number = 0; number < static_cast<int>(catalogue.size()); ++number)
    if (const CatalogueCommand* entry = db_Cmd(number);
        entry && !name.empty() && entry->name == name)
      return number;
  return kErrCommandNumber;
}

int32_t db_minorid(int command, std::string_view name) {
  if (const CatalogueCommand* entry = db_Cmd(command))
    for (const CatalogueOption& option : entry->options)
      if (option.name == name) return option.option;
  return kErrOptionNumber;
}

std::vector<std::string> db_majorlist(int list_bits) {
  std::vector<std::string> names;
  for (const CatalogueCommand& command : catalogue)
    if (command.flags[3] & list_bits) names.push_back(command.name);
  std::sort(names.begin(), names.end());
  return names;
}

std::vector<std::string> db_minorlist(int command, int list_bits) {
  std::vector<std::string> names;
  if (const CatalogueCommand* entry = db_Cmd(command))
    for (const CatalogueOption& option : entry->options)
      if (option.flags[3] & list_bits) names.push_back(option.name);
  return names;
}

void db_traverse() {
  int place = 0;
  for (const CatalogueCommand& command : catalogue) {
    std::printf("[%2d] %s\n", place++, command.name.c_str());
    for (const CatalogueOption& option : command.options)
      std::printf("    [%d] %s\n", option.option, option.name.c_str());
  }
}

}  // namespace qt7
