#include "qt7/foundation/language/proposals.h"

#include <span>

namespace qt7::proposal {
namespace {

struct Word {
  std::string_view word;
  int code;
};

constexpr Word kChoices[] = {
    {"cad-display", kCadDisplay},
    {"measured-display", kMeasuredDisplay},
    {"fourth-word", kFourthWord},
    {"overhang", kOverhang},
    {"wrist", kWrist},
    {"probe-type", kProbeType},
    {"length-unit", kLengthUnit},
    {"manual-or-dcc", kManualOrDcc},
    {"drives", kDrives},
    {"automatic", kAutomatic},
    {"standard-plane", kStandardPlane},
    {"headlines", kHeadlines},
};
constexpr Word kNumbers[] = {
    {"upper-limit", kUpperLimit},
    {"lower-limit", kLowerLimit},
    {"first-limit", kFirstLimit},
    {"page-length", kPageLength},
    {"blank-lines", kBlankLines},
    {"inch-decimals", kInchDecimals},
    {"mm-decimals", kMmDecimals},
    {"sheet-points", kSheetPoints},
    {"sheet-radius", kSheetRadius},
    {"sheet-distance", kSheetDistance},
    {"sheet-thickness", kSheetThickness},
    {"tip-offset-x", kTipOffsetX},
    {"tip-offset-y", kTipOffsetY},
    {"tip-offset-z", kTipOffsetZ},
    {"acceleration", kAcceleration},
    {"speed", kSpeed},
    {"measuring-speed", kMeasuringSpeed},
    {"distance-before", kDistanceBefore},
    {"ball-diameter", kBallDiameter},
    {"distance-after", kDistanceAfter},
    {"version", kVersion},
    {"reference-length", kReferenceLength},
    {"sphere-diameter", kSphereDiameter},
    {"stylus-length", kStylusLength},
    {"probing-diameter", kProbingDiameter},
    {"table-speed", kTableSpeed},
    {"table-acceleration", kTableAcceleration},
    {"search-factor", kSearchFactor},
    {"circle-hits", kCircleHits},
    {"cylinder-hits", kCylinderHits},
    {"cone-hits", kConeHits},
    {"point-spacing", kPointSpacing},
    {"grid-spacing", kGridSpacing},
    {"row-spacing", kRowSpacing},
    {"station", kStation},
    {"marker-pause", kMarkerPause},
    {"name-shift", kNameShift},
    {"sphere-levels", kSphereLevels},
    {"sphere-hits", kSphereHits},
    {"tenth", kTenth},
};
constexpr Word kNames[] = {
    {"second-alignment", kSecondAlignment},
    {"work-plane", kWorkPlane},
    {"alignment-program", kAlignmentProgram},
    {"alignment-file", kAlignmentProgram},
    {"tip", kTip},
    {"tip-file", kTip},
    {"alignment", kAlignment},
    {"tool", kTool},
    {"scan-axes", kScanAxes},
    {"report-device", kReportDevice},
    {"read-device", kReadDevice},
    {"write-port", kWritePort},
    {"read-port", kReadPort},
    {"text-device", kTextDevice},
    {"measured-layer", kMeasuredLayer},
    {"measured-line-table", kMeasuredLineTable},
    {"cad-layer", kCadLayer},
    {"cad-line-table", kCadLineTable},
    {"text-table", kTextTable},
};

std::span<const Word> words_for(char argument_type) {
  if (argument_type == 'S') return kChoices;
  if (is_number_type(argument_type)) return kNumbers;
  return kNames;
}

}  // namespace

bool is_number_type(char argument_type) {
  return std::string_view("IRXYZ").find(argument_type) != std::string_view::npos;
}

int code_of(char argument_type, std::string_view word) {
  for (const Word& row : words_for(argument_type))
    if (row.word == word) return row.code;
  return kNone;
}

}  // namespace qt7::proposal
