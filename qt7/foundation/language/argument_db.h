// Argument records, their texts, and the table of limits.
#pragma once
#include <string_view>
#include "qt7/foundation/language/database_records.h"

namespace qt7 {

int InitArgDb();
void FreeArgDb();
int argument_record_count();
const ArgRec* GetArgRec(int n);  // from 1
std::string argument_text(const ArgRec& record);
int SetArgDef(int n, int default_setting);
double GetRange(int n);

// Place of a word among the switches of an argument, in either language; -1 when it is none.
int switch_index(std::string_view word, const ArgRec& argument);

}  // namespace qt7
