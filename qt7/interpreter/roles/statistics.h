// The link to the statistics package.
#pragma once
#include <cstdint>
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

  virtual int64_t reported() = 0;  // how many values so far, counted on from part to part
  // The operator has gone back to where there were so many. Values that are reported again take the
  // place of the later ones.
  virtual void values_come_again(int64_t since) = 0;
};
Statistics& the_statistics();  // defined in each program's wiring.cpp

}  // namespace qt7
