#include "qt7/interpreter/older/calculations.h"

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/commands/feature_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/store/program/text_section.h"

namespace qt7::older {
namespace {

struct Calculation {
  int32_t code;
  std::string_view expression;  // # and a digit: the text of that argument
};
constexpr Calculation kCalculations[] = {
    {op::kCalculateAdd, "(#0) + (#1)"},    {op::kCalculateSubtract, "(#0) - (#1)"},
    {op::kCalculateDivide, "(#0) / (#1)"}, {op::kCalculateMultiply, "(#0) * (#1)"},
    {op::kCalculatePower, "(#0) ^ (#1)"},  {op::kCalculateAtan2, "ATAN2(#1,#0)"},
    {op::kCalculateAbs, "ABS(#0)"},        {op::kCalculateSin, "SIN(RAD(#0))"},
    {op::kCalculateCos, "COS(RAD(#0))"},   {op::kCalculateTan, "TAN(RAD(#0))"},
};

int calculate(Co& co, int) {
  const std::string_view pattern =
      std::ranges::find(kCalculations, co.comm_opt_num, &Calculation::code)->expression;
  std::string expression;
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] == '#')
      expression += co.ar[pattern[++i] - '0'].arg.view();
    else
      expression += pattern[i];
  }
  return assign_expression(co, expression);
}

// CALCULATE/LINES. The first line that is no assignment ends it.
int N_80378(Co& co, int) {
  if (co.NumLines <= 0) return kOk;
  std::string text;
  if (const int error = ReadTextBufferRTL(co, text)) return error;
  std::erase_if(text, [](char c) { return c == ' ' || c == '\t' || c == '\r'; });
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    const std::size_t sign = line.find('=');
    if (sign == 0 || sign == line.npos || sign + 1 == line.size()) break;
    Co assignment = co;
    if (sign > assignment.Label.capacity()) return kErrTooLong;
    assignment.comm_opt_num = op::kCalculateAdd;
    assignment.Label = line.substr(0, sign);
    assignment.LabelStatus = 0;
    if (const int error = assign_expression(assignment, line.substr(sign + 1))) return error;
  }
  return kOk;
}

}  // namespace

void register_calculations() {
  std::vector<HandlerRow> rows = {{op::kCalculateLines, N_80378}};
  for (const Calculation& row : kCalculations) rows.push_back({row.code, calculate});
  add_handlers(rows);
}

}  // namespace qt7::older
