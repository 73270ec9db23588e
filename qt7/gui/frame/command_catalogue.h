// The commands and options of the part-program language as menus, keyboard entry and learn screens
// use them: by number and by name, with hints and argument fields.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

struct PageButton;

struct FieldDescriptor {
  int16_t id = 0;  // argument record
  char type = 0;   // its field letter
  std::string name;
  std::vector<std::string> words;  // to choose from, for the types 'S' and 'i'
  std::string letters;             // for the type 'a'
};

struct CatalogueEntry {
  int16_t command = 0;
  int32_t option = 0;  // 0 for a command
  std::string name;    // empty when the database marks it with '*'
  std::string hint;
  std::string label;          // menus set it
  uint8_t flags[4] = {};      // the last: where it is offered
  PageButton* arg = nullptr;  // of a menu that shows this entry
};

struct CatalogueOption : CatalogueEntry {
  std::vector<FieldDescriptor> fields;
};

struct CatalogueCommand : CatalogueEntry {
  std::vector<CatalogueOption> options;       // by name
  CatalogueOption* current_option = nullptr;  // the learn palette's choice
};

// In which lists an entry is offered: bits of flags[3].
enum CatalogueList : uint8_t { kInPalette = 1, kInKeyboardList = 2, kMayBeKeyedIn = 4 };

int db_hook(int command, int result, int& subscription);
int db_init(int status);
void db_fin();
int cmd_read();

// Null or empty for what is not there.
CatalogueCommand* db_Cmd(int command);
CatalogueOption* db_Option(int command, int32_t option);
std::string db_major(int command);
std::string db_minor(int command, int32_t option);
std::string db_llf(int command, int32_t option);         // "MEASURE/CIRCLE;"
int db_majorid(std::string_view name);                   // or kErrCommandNumber
int32_t db_minorid(int command, std::string_view name);  // or kErrOptionNumber
std::vector<std::string> db_majorlist(int list_bits);
std::vector<std::string> db_minorlist(int command, int list_bits);
void db_traverse();  // printed on standard output

}  // namespace qt7
