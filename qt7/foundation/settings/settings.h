// The numbers of the installation's settings: IntConf(setting::kInch). Their values, limits and
// words stand in data/settings/settings.txt.
#pragma once

namespace qt7::setting {

enum Item : int {
  // General
  kLanguage = 0,
  kInch = 1,
  kMenuByName = 2,
  kMachineUse = 3,
  kErrorRecovery = 4,
  kCompanyName = 5,
  kLogoIcon = 6,
  kShowPosition = 52,
  kScreenType = 56,
  kEditor = 57,
  kSeveralStations = 80,
  kWriteMacros = 95,
  kColourFile = 96,

  // Machine
  kRotaryTable = 7,
  kReverseJoystickX = 8,
  kReverseJoystickY = 9,
  kReverseJoystickZ = 10,
  kProfileDistance18 = 11,
  kProfileDistance19 = 12,
  kMoveSpeed = 13,
  kProbingSpeed = 14,
  kAcceleration = 15,
  kApproachDistance = 16,
  kRetractDistance = 17,
  kTableSpeed = 18,
  kTableAcceleration = 19,
  kSearchFactor = 20,
  kToolRack = 26,

  // Probe
  kMotorWrist = 21,
  kProbeType = 22,
  kTipDiameter = 23,
  kMeasuringProbe = 24,
  kHomingStopsOnTouch = 25,
  kSphereDiameter = 27,
  kReferenceX = 28,
  kReferenceY = 29,
  kReferenceZ = 30,

  // Measuring
  kMoveMode = 32,
  kDccMode = 33,
  kFlatnessMode = 34,
  kAutoExecute = 35,
  kCheckFormError = 36,
  kMoreHitsInLearn = 37,
  kMoreHitsInRun = 38,
  kWaitAfterHits = 39,
  kLineHits = 40,
  kPlaneHits = 41,
  kCircleHits = 42,
  kSphereHits = 43,
  kCylinderHits = 44,
  kConeHits = 45,
  kRememberHitCounts = 86,

  // Reports and numbers
  kLowerToleranceSign = 31,
  kBannerMode = 46,
  kPageLength = 47,
  kBlankLines = 48,
  kInchDecimals = 50,
  kMmDecimals = 51,
  kProgramDecimals = 53,
  kStripZeros = 54,
  kCounterDecimals = 58,
  kWristDecimals = 59,
  kTableDecimals = 60,
  kReportColour = 61,
  kHeadlineColour = 62,
  kInToleranceColour = 63,
  kOutOfToleranceColour = 64,
  kPrintProgramLines = 81,
  kAngleFormat = 82,
  kTableAngleFormat = 83,
  kReportDevice = 84,
  kTextDevice = 85,

  // The first printer; see of_printer for the other two
  kFeedAtStart = 65,
  kFeedAtEnd = 66,
  kFeedBeforePlot = 67,
  kFeedAfterPlot = 68,
  kPaper = 69,

  // Files, and the colours of contour plots
  kPartDirectory = 49,
  kAllowedParts = 55,
  kContourBackground = 87,
  kContourFrame = 88,
  kContourNominal = 89,
  kContourOutOfTolerance = 90,
  kContourInTolerance = 91,
  kContourText = 92,
  kContourToleranceLines = 93,
  kContourMarks = 94,
};

// The same setting for printer 0, 1 or 2.
constexpr int of_printer(Item first_printers, int printer) { return first_printers + 5 * printer; }

}  // namespace qt7::setting
