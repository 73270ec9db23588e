// The conversions of contourconv. Each collects its whole output before anything is written.
#pragma once
#include <array>
#include <string>
#include <string_view>

namespace qt7::contourconv {

struct Job {
  std::string program, input, output;  // as the command line names them
  std::string text = {};
  int records_read = 0, points = 0, lines_written = 0;

  void write(const char* format, ...) __attribute__((format(printf, 2, 3)));  // one line
  bool fail(const std::string& why) const;                                    // says so; false
};

// From the contour file of the older language.
bool to_scan_program(Job& job);

bool to_contour_file(Job& job);
bool to_dmis(Job& job);
bool to_positions(Job& job);
bool to_positions_and_directions(Job& job);

std::string date_and_time();
void normalise(double& i, double& j, double& k);  // no direction stays none

}  // namespace qt7::contourconv
