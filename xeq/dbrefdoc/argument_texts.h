// What the reference says of an argument's default value and of the list behind its arrow.
#pragma once
#include <string>

#include "qt7/foundation/language/database_records.h"

namespace qt7::dbrefdoc {

// As a fresh program offers it; empty when nothing is offered.
std::string default_text(const ArgRec& argument);

// "List of ..."; empty when the argument has no list.
std::string list_text(const ArgRec& argument);

}  // namespace qt7::dbrefdoc
