#include "qt7/interpreter/values/line_values.h"

#include <algorithm>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/proposals.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/store/records.h"

namespace qt7 {

bool may_make_a_value(const Co& co) {
  constexpr int32_t kNone[] = {op::kMoveProbe, op::kMoveRelative, op::kComment,
                               op::kFileWrite, op::kTextRemark,   op::kTextWrite};
  return !std::ranges::count(kNone, co.comm_opt_num) && GetComId(co.Command) != cmd::kReport;
}

bool names_a_value(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  for (int i = 0; option && i < std::min<int>(option->argument_count, kMaxArguments); ++i) {
    const ArgRec* argument = GetArgRec(option->arguments[i]);
    if (argument && proposal::is_number_type(argument->type) && given(co, i) &&
        !co.ar[i].arg.empty() && !parse_number(co.ar[i].arg))
      return true;
  }
  return false;
}

}  // namespace qt7
