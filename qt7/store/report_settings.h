// How a device reports features: which values, beside what, in which form.
#pragma once
#include <cstdint>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

enum ReportLayout : int32_t {
  kByAxis = 0,
  kTruePosition = 1,
  kTruePositionMaterial = 2,  // the size may add to the tolerance
  kEllipse = 3,               // the position tolerance is an ellipse
  kFeatureToFeature = 4       // chosen by the record itself, which holds two features
};

enum ReportFormat : int32_t {
  kMeasuredOnly = 0,
  kFullReport = 1,
  kOnlyOutside = 2,
  kByUserFormat = 3
};

struct ReportSettings {
  FixedText<20> PrtAxes;  // letters of kReportAxes, in the order of printing
  int32_t TolMode = 0;    // ReportLayout
  int32_t TolFormat = 0;  // ReportFormat
  FixedText<26> UserFmt;
  int16_t DecPrec[2] = {};  // decimals in millimetres and inches
  int32_t BlankPerFeature = 0;
  int16_t columns[12] = {};  // colour of each kind of field, on printers and in files
  bool NeedBanner = false;   // the headline is due

  bool operator==(const ReportSettings&) const = default;
};

}  // namespace qt7
