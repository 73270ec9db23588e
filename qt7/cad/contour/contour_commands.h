// The options of CONTOUR, and what the rest of the interpreter wants of the contour analysis.
#pragma once
#include "qt7/interpreter/roles/contour_analysis.h"

namespace qt7::contour {

void register_contour_handlers();

// The analysis program that the message server knows.
class ServedAnalysis : public ContourAnalysis {
 public:
  int RunContourAnalysis(std::string_view scan) override;
  void Initialize_com_mat() override;
};

}  // namespace qt7::contour
