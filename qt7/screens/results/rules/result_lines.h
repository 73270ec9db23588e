// A feature's values as the top of the results screen shows them.
#pragma once
#include <array>
#include <string>

#include "qt7/screens/results/rules/report_choices.h"

namespace qt7 {

struct ResultLines {
  std::array<std::string, 9> values;       // row by row: X I R, Y J D, Z K A
  std::array<std::string, 4> form_errors;  // form, minimum, maximum, standard deviation
  double form_error_mm = 0;
};
ResultLines result_lines(const ReportChoices&);

}  // namespace qt7
