// The option file that tells igesxlate what to convert.
#pragma once
#include <string>

#include "xeq/translate/scan_text.h"

namespace qt7::iges {

enum class Conversion { LLFTOIGES, IGESTOLLF, SCANTOPOINT, POINTSTOSCAN, SCANTOLINE, CURVESTOSCAN };

struct Options {
  std::string path;  // of the option file
  Conversion conversion = Conversion::LLFTOIGES;
  std::string part, program, iges_name;  // the program is a model or a scan

  ScanSettings scan;
  Vec3 DirPt = {0.707, 0.707, 0};  // the probing direction of every point
  double MinDist = 0;              // spacing of the points on a curve
  double EdgeOffset = 0;           // left free at both ends of lines and circular arcs
  int DoInterrupt = 0;
  double MaxAngleLine = 0;  // radians
};

// This and the conversions fail as translators do: see xeq/translate/reply.h.
[[nodiscard]] int read_options(const std::string& path, Options& options);

}  // namespace qt7::iges
