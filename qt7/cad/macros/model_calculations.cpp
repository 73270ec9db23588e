#include "qt7/cad/macros/model_calculations.h"

#include <algorithm>

#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/wiring.h"
#include "qt7/gui/toolkit/popups/popups.h"

namespace qt7::cad {
namespace {

class PopupQuestions : public MoveQuestions {
  int movement(std::string_view title, std::string_view text) override {
    return PromptIDOD(title, text);
  }
  int reverse(std::string_view text) override { return PromptChangeDirectionVector(text); }
  int probe_is_placed(std::string_view text) override { return PromptBlackEscOk(text); }
};

Vec3 triple(CadCalculations::Texts texts, std::size_t first) {
  return {leading_number(texts[first]), leading_number(texts[first + 1]),
          leading_number(texts[first + 2])};
}

}  // namespace

MoveQuestions& popup_questions() { return only<PopupQuestions>(); }

int ModelCalculations::CalcApproachVector(Texts texts, double vector[3]) {
  Vec3 found;
  const int result = cad::CalcApproachVector(texts[0], texts[1], texts[2], triple(texts, 3), found);
  found.copy_to(vector);
  return result;
}

int ModelCalculations::CalcIdOd(Texts texts, std::string& word, double& distance) {
  return cad::CalcIdOd(texts[0], leading_integer(texts[1]) != 0, triple(texts, 2), texts[5], ask_,
                       word, distance);
}

int ModelCalculations::CalcAngles(std::string_view feature, std::string_view offset,
                                  double angles[2]) {
  std::array<double, 2> found;
  const int result = cad::CalcAngles(feature, leading_number(offset), found);
  std::ranges::copy(found, angles);
  return result;
}

int ModelCalculations::GetPlanePoints(std::string_view plane, double points[12],
                                      std::string& axis) {
  std::array<Vec3, 4> corners;
  const int result = cad::GetPlanePoints(plane, ask_, corners, axis);
  for (std::size_t i = 0; i < corners.size(); ++i) corners[i].copy_to(points + 3 * i);
  return result;
}

int ModelCalculations::PutPtInBuffer(Texts texts) {
  return cad::PutPtInBuffer(leading_integer(texts[0]), triple(texts, 1), triple(texts, 4));
}

int ModelCalculations::RedrawFeature(std::string_view feature, bool toggle) {
  return cad::RedrawFeature(feature, toggle);
}

}  // namespace qt7::cad
