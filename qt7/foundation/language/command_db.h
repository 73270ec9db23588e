// Commands, options and default names of the part-program language.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/language/database_records.h"

namespace qt7 {

extern int dberr;    // of the last look-up: 0, or why it found nothing
extern int COMM_ID;  // number of the command found last by name

int OpenDb();  // all databases of the language, once a process
int CloseDb();

int command_count();
int option_count();
const CommandRec* command_at(int position);  // in name order
const OptionRec* option_at(int position);

// Names may be shortened; from 4 letters on (but DXF, VDA, CAD).
const CommandRec* GetComNameCount(std::string_view name, int n);
const CommandRec* GetComName(std::string_view name);
int GetComId(std::string_view name);
int GetComPosInArray(int number);
const CommandRec* GetComRec(int number);
const OptionRec* GetFirstOpt(int number);
const OptionRec* GetOptRec(int number, std::string_view name);
const OptionRec* GetOptId(int32_t code);
int GetDefName(int32_t code, std::string& name);
bool IsCmdInDB(int32_t code);
std::string GetCmdOptStr(int32_t code);
bool IsMacroAMeasuredFeature(int& kind, int32_t& code);

}  // namespace qt7
