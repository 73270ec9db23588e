// A run of dxfxlate or vdaxlate: the option file is read, one conversion made, and the reply
// printed.
#pragma once
#include <span>
#include <string>

#include "xeq/translate/scan_text.h"

namespace qt7 {

// Units are places in SUnits.
double in_other_unit(double length, int from, int to);
Vec3 in_other_unit(const Vec3& point, int from, int to);

struct TranslatorOptions : ScanSettings {
  bool has_units = false;  // whether ScanUnits was given
  int Option = -1;
  int DXFUnits = 0;  // of a drawing that doesn't say its own, and of DirPt and MinDistance
  std::string PartName, ScanName, DXFName;
  Vec3 DirPt = {0, 0, 1};
  double MinDistance = 0.1, MaxDistance = 2;
  double PlotW = 0, PlotH = 0;
  std::string DefFont;
  int FGColor = -1;

  double DXFToScanUnits(double length) const;
  Vec3 DXFToScanUnits(const Vec3& point) const;
  double ScanToDXFUnits(double length) const;
  Vec3 probing_direction(const Vec3& drawn_point) const;  // away from the direction point
};

// The files of a conversion: the drawing, and what SCANNAME names.
struct ConversionPaths {
  std::string drawing, other;
};

struct Conversion {
  const char* word;                                              // after OPTION
  int kind;                                                      // of the file that SCANNAME names
  int (*run)(const TranslatorOptions&, const ConversionPaths&);  // a count, or a negative status
  enum Flag { kReadsProgram = 1, kNeedsReference = 2, kTellsNoCount = 4 };
  int flags = 0;
};

struct Translator {
  const char* name;
  const char* drawing_keyword;
  std::span<const Conversion> conversions;
};

// 0 or kErrWithOwnText.
[[nodiscard]] int GetGlobals(const Translator& translator, const std::string& path,
                             TranslatorOptions& options);
// Answers the exit status.
int run_translator(const Translator& translator, int argc, char** argv);

}  // namespace qt7
