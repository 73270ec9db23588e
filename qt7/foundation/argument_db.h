// Argument records, their texts, and the table of limits.
#pragma once
#include "qt7/foundation/database_records.h"

namespace qt7 {

int InitArgDb();
void FreeArgDb();
int argument_record_count();
const ArgRec* GetArgRec(int n);  // from 1
std::string argument_text(const ArgRec& record);
int SetArgDef(int n, int default_setting);
double GetRange(int n);

}  // namespace qt7
