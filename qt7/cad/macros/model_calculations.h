// The CAD model answers the macro statements that calculate with it.
#pragma once
#include "qt7/cad/measured/calculations.h"
#include "qt7/gui/macro/language/picking.h"

namespace qt7::cad {

MoveQuestions& popup_questions();

class ModelCalculations : public CadCalculations {
 public:
  explicit ModelCalculations(MoveQuestions& ask = popup_questions()) : ask_(ask) {}

  int CalcApproachVector(Texts texts, double vector[3]) override;
  int CalcIdOd(Texts texts, std::string& word, double& distance) override;
  int CalcAngles(std::string_view feature, std::string_view offset, double angles[2]) override;
  int GetPlanePoints(std::string_view plane, double points[12], std::string& axis) override;
  int PutPtInBuffer(Texts texts) override;
  int RedrawFeature(std::string_view feature, bool toggle) override;

 private:
  MoveQuestions& ask_;
};

}  // namespace qt7::cad
