// The link to the statistics package.
#pragma once
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

class Statistics {
 public:
  virtual ~Statistics() = default;

  virtual void ResetStat() = 0;  // results that were not sent are dropped
  virtual bool SFileEnabled() = 0;
  // One reported value: value, nominal, upper and lower tolerance.
  virtual int TS_axes(std::string_view feature, char axis, const double values[4]) = 0;
};
Statistics& the_statistics();  // defined in each program's wiring.cpp

}  // namespace qt7
