// The link to the contour analysis program.
#pragma once
#include <string_view>

namespace qt7 {

class ContourAnalysis {
 public:
  virtual ~ContourAnalysis() = default;

  virtual int RunContourAnalysis(std::string_view scan) = 0;
  virtual void Initialize_com_mat() = 0;  // forgets what the contour commands have set
};
ContourAnalysis& the_contour_analysis();  // defined in each program's wiring.cpp

}  // namespace qt7
