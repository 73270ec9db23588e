// Tells the operator why a command failed: which argument, which name, which limit.
#pragma once
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

// Prepares explained_error(result), and hands the result on. cause: the error as it arose, for
// which the caller may report kErrArgumentsNeeded.
int explain_failure(const Co& co, int cause, int result);

std::string too_many_arguments(int most);

}  // namespace qt7
