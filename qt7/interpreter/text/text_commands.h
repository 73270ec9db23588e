// The commands that a program text holds, without its comments and what isn't understood.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/text/line_parser.h"

namespace qt7 {

template <typename Use>
void for_each_command(std::string_view text, Use use) {
  for (const std::string_view line : split_lines(text))
    if (Co co; check_line(line, co) == kOk && co.comm_opt_num != op::kComment) use(co);
}

}  // namespace qt7
