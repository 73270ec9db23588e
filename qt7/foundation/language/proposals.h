// What an argument's field proposes: the codes in the argument records, by the words that the
// command tables use for them.
#pragma once
#include <string_view>

namespace qt7::proposal {

inline constexpr int kNone = -1;

// Of an argument that takes one of some words. From 0 on: the place of the word.
enum Choice {
  kCadDisplay = -22,
  kMeasuredDisplay,
  kFourthWord,
  kOverhang,
  kWrist,
  kProbeType,
  kLengthUnit,
  kManualOrDcc,
  kDrives,
  kAutomatic,
  kStandardPlane,
  kHeadlines
};

// Of an argument that takes a number. 0 to 9: that number.
enum Number {
  kUpperLimit = -3,
  kLowerLimit = -2,
  kFirstLimit = 10,
  kPageLength,
  kBlankLines,
  kInchDecimals,
  kMmDecimals,
  kSheetPoints,
  kSheetRadius,
  kSheetDistance,
  kSheetThickness,
  kTipOffsetX,
  kTipOffsetY,
  kTipOffsetZ,
  kAcceleration,
  kSpeed,
  kMeasuringSpeed,
  kDistanceBefore,
  kBallDiameter,
  kDistanceAfter,
  kVersion,
  kReferenceLength,
  kSphereDiameter,
  kStylusLength,
  kProbingDiameter,
  kTableSpeed,
  kTableAcceleration,
  kSearchFactor,
  kCircleHits,
  kCylinderHits,
  kConeHits,
  kPointSpacing,
  kGridSpacing,
  kRowSpacing,
  kStation,
  kMarkerPause,
  kNameShift,
  kSphereLevels,
  kSphereHits,
  kTenth
};

// Of an argument that takes a name.
enum Name {
  kSecondAlignment = 15,
  kWorkPlane,
  kAlignmentProgram,  // or the file of alignments, as the argument's list is
  kTip,               // or the tip file
  kAlignment,
  kTool,
  kScanAxes,
  kReportDevice = 39,
  kReadDevice,
  kWritePort,
  kReadPort,
  kTextDevice,
  kMeasuredLayer,
  kMeasuredLineTable,
  kCadLayer,
  kCadLineTable,
  kTextTable
};

// The code behind a word of the command tables, for an argument of this type; kNone: no such word.
int code_of(char argument_type, std::string_view word);
bool is_number_type(char argument_type);

}  // namespace qt7::proposal
