// A 3-2-1 alignment in the execute window.
#pragma once
#include "qt7/measure/align321/display.h"

namespace qt7 {

class AlignmentWindows : public AlignmentDisplay {
 public:
  void StatWinDisplay(std::string_view status) override;
  int choose(std::string_view text, std::string_view title,
             std::span<const std::string> choices) override;
};

}  // namespace qt7
