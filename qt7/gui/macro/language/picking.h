// What macro statements ask of the plot window and of the CAD model. All answer 0, an error, or a
// result above 0 after which the statement goes on without values.
#pragma once
#include <span>
#include <string>
#include <string_view>

namespace qt7 {

class PlotPicking {
 public:
  virtual ~PlotPicking() = default;

  virtual int plotMENUgetclick(std::string_view prompt, double point[3]) = 0;
  // What is picked is stored under that name, with X, Y, Z, QT7SEL and CADSEL. type: kind of list.
  virtual int plotMENUgetfeatclick(std::string_view name, std::string_view prompt,
                                   std::string_view highlight, int type) = 0;
  // NAME gets the count, NAME[1] and so on the picks.
  virtual int plotMENUgetfeatclickmany(std::string_view name, std::string_view prompt,
                                       std::string_view highlight, std::string_view selection,
                                       int type) = 0;
};
PlotPicking& the_plot_picking();  // defined in each program's wiring.cpp

class CadCalculations {
 public:
  using Texts = std::span<const std::string>;  // the statement's values, in its order
  static constexpr double kNoAngle = 999;
  virtual ~CadCalculations() = default;

  // Three features and a point.
  virtual int CalcApproachVector(Texts, double vector[3]) = 0;
  // Feature, mode, a point and the method.
  virtual int CalcIdOd(Texts, std::string& word, double& distance) = 0;
  virtual int CalcAngles(std::string_view feature, std::string_view offset, double angles[2]) = 0;
  virtual int GetPlanePoints(std::string_view plane, double points[12], std::string& axis) = 0;
  // Index, a point and a direction.
  virtual int PutPtInBuffer(Texts) = 0;
  virtual int RedrawFeature(std::string_view feature, bool toggle) = 0;
};
CadCalculations& the_cad_calculations();  // likewise

}  // namespace qt7
