// The list from which the operator opens a part.
#pragma once
#include <string>

#include "blockmover/part_table.h"

namespace qt7::blockmover {

void part_create();
void PartListUp(PartTable& parts);
void part_list_down();
std::string selected_part();  // empty: the list has none

}  // namespace qt7::blockmover
