// The files of a part: which of them its program needs, and which files must be left alone.
#pragma once
#include <string>

#include "qyd/files/file_names.h"

namespace qt7::qyd {

std::string program_of(const std::string& part);  // the path of its text

struct Dependents {
  Paths paths;     // as far as they came before the first problem
  Paths problems;  // none: the list is complete
};
Dependents dependents_of(const std::string& part);

// Whether one of the files belongs to the part that is being run or learned.
bool is_part_in_use(const Paths& paths);
bool refuse_part_in_use(const Paths& paths);  // the same, with a message
// The same for a path outside the tree.
bool refuse_outside(const std::string& whole);

// The files with the passwords are only for backups. Whoever could read or delete them with the
// utilities would need no password.
bool holds_passwords(const std::string& path);
bool spare_passwords(Paths& files);  // takes them out, with a message; false when none is left then

void DisplayErrorFile(const Paths& lines);  // the first three, if there are any

}  // namespace qt7::qyd
