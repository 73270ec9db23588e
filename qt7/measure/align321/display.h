// Where a 3-2-1 alignment shows how well the part fits.
#pragma once
#include <span>
#include <string>
#include <string_view>

namespace qt7 {

class AlignmentDisplay {
 public:
  virtual ~AlignmentDisplay() = default;

  virtual void StatWinDisplay(std::string_view status) = 0;
  // The index of the operator's choice, or an error.
  virtual int choose(std::string_view text, std::string_view title,
                     std::span<const std::string> choices) = 0;
};
AlignmentDisplay& the_alignment_display();  // defined in each program's wiring.cpp

}  // namespace qt7
