// The link to the contour analysis program.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"

namespace qt7 {

class ContourAnalysis {
 public:
  virtual ~ContourAnalysis() = default;

  virtual int RunContourAnalysis(std::string_view scan) = 0;
  virtual void Initialize_com_mat() = 0;  // forgets what the contour commands have set
};
ContourAnalysis& the_contour_analysis();  // defined in each program's wiring.cpp

// There is no such program.
class NoContourAnalysis : public ContourAnalysis {
 public:
  int RunContourAnalysis(std::string_view) override { return kErrNoContourProgram; }
  void Initialize_com_mat() override {}
};

}  // namespace qt7
