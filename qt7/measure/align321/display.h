// Where a 3-2-1 alignment shows how well the part fits.
#pragma once
#include <span>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"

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

// Nobody looks on, and nobody accepts an alignment that doesn't fit.
class NoAlignmentDisplay : public AlignmentDisplay {
 public:
  void StatWinDisplay(std::string_view) override {}
  int choose(std::string_view, std::string_view, std::span<const std::string>) override {
    return kErrAborted;
  }
};

}  // namespace qt7
