#include "qt7/gui/macro/language/recall_types.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/recall_lists.h"

namespace qt7 {

int NameToRecallType(std::string_view name) { return recall_list(name); }

int parse_recallType(std::string_view name, std::string& types) {
  const int code = NameToRecallType(name);
  if (code < 0) return error_about(kErrNoSuchList, name);
  types += static_cast<char>(code);
  return kOk;
}

}  // namespace qt7
