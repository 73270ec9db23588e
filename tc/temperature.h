// What temperature does to the machine's scales and to the part: three models, chosen by the
// machine type in the parameter file.
#pragma once
#include <string_view>
#include <vector>

#include "qt7/ipc/messages/thermcomp_message.h"

namespace qt7 {

inline constexpr int kManualModel = 999;

struct Temperatures {
  static constexpr std::string_view kFile = "/u/qt7/sys_data/files/therm_equa.fil";

  int model = kManualModel;              // MachineType bits, or kManualModel
  std::vector<double> parameters;        // of the model, in the order of the file
  double coefficient = kUsualExpansion;  // of the part per degree
  double scale_coefficients[3] = {1.15e-05, 1.15e-05, 1.15e-05};
  bool on = false;
  double sensors[32];  // degrees Celsius; in the manual model part, X, Y and Z scale
  double part = 20;
  int part_sensor = 1;  // 1, 2, or 3 for the mean of both
  double positive_limits[3] = {}, negative_limits[3] = {};

  Temperatures();
  void read_parameters();
  // A new reading of all sensors; a state of 0 marks one that fails.
  void update(const double values[32], const int16_t states[32]);
  // Corrects a point; direction 0 from the machine, else to it. at_rest: a place of the part that
  // stays where it is.
  void correct(double point[3], const double probe[3], const double at_rest[3],
               int direction) const;
};

}  // namespace qt7
