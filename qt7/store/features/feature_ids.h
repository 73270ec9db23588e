// What the word FeatureRec::id says about a record.
#pragma once
#include <cstdint>

namespace qt7 {

// Records of the CAD model have the number of their kind in the top byte, and one of two flags.
constexpr int32_t cad_table_id(int number) { return number << 24 | 0x20000; }
constexpr int32_t cad_feature_id(int number) { return number << 24 | 0x40000; }

enum FeatureId : int32_t {
  // The low bits tell which values a record has; together they are its kind.
  kHasPosition = 0x1,
  kHasLoosePosition = 0x2,  // one of many that would do, as a point of a plane
  kHasAnyPosition = kHasPosition | kHasLoosePosition,
  kHasDirection = 0x4,
  kHasSize = 0x8,
  kHasAngle = 0x10,
  kHasTwoSizes = 0x20,  // a slot's width and length
  kKindBits = 0x7f,

  // Flags
  kOutside = 0x80,  // touched from outside
  kNumericVariable = 0x100,
  kUntranslated = 0x400,  // xyz is a difference: an alignment turns it, but doesn't move it
  kSeedGiven = 0x800,     // in the seed of a fit: start from its values
  kSheetMetalFeature = 0x1000,
  kTwoFeatures = 0x4000,   // the deviation of one feature from another
  kTouchedAlong = 0x8000,  // a line that is compensated along its hits
  kTextVariable = 0x10000,
  kCadTable = cad_table_id(0),
  kCadFeature = cad_feature_id(0),
  kFirstCadItem = 0x1000000,

  // Kinds
  kPoint = 1,
  kLine = 5,
  kDistance = 8,
  kSphere = 9,
  kUncompensatedSphere = 11,
  kGaugePoint = 11,
  kCircle = 13,
  kPlane = 14,
  kCylinder = 15,
  kAngleOnly = 16,
  kAngleAndPlace = 17,
  kCone = 21,
  kClosestApproach = 25,  // of two axes: middle, distance in scn[1], angle in scn[2]
  kMachinePosition = 25,  // read from the counters, with the angles of wrist and table
  kOldSlot = 29,
  kSlot = 45,
  kPatternRecord = kUntranslated | kAngleAndPlace,
  kTruePositionInPlane = kTwoFeatures | kHasSize | kHasPosition,
  kTruePositionAtDepth = kTruePositionInPlane | kHasDirection,

  // Records that are no features: the whole word is their kind.
  kScanLineRecord = 0x1000000,
  kScanProfileRecord = 0x2000000,
  kPlotCursorRecord = 0x3000000,
  kStatFeedbackRecord = 0x4000000,
  kLoopRecord = 0x5000000,
  kScanLineRecord2 = 0x6000000,
  kScanProfileRecord2 = 0x7000000,
  kCadPickRecord = 0x8000000,
  kStatValuesRecord = 0x9000000,
  kStatExceptionRecord = 0xa000000,
  kNumericSortResult = 0xb000000,
  kNumericSortArray = 0xc000000,
  kTextSortResult = 0xd000000,
  kTextSortArray = 0xe000000,
  kParseRecord = 0xf000000,

  // The CAD model
  kCadLineTable = cad_table_id(40),
  kCadTextTable = cad_table_id(41),
  kCadDimensionTable = cad_table_id(42),
  kCadFrameTable = cad_table_id(43),
  kCadLayerTable = cad_table_id(44),
  kCadBlockTable = cad_table_id(45),
  kCadViewTable = cad_table_id(46),
  kCadText = cad_feature_id(60),
  kCadLine = cad_feature_id(61),
  kCadPolyline = cad_feature_id(62),
  kCadPoint = cad_feature_id(63),
  kCadArc = cad_feature_id(64),
  kCadCone = cad_feature_id(65),
  kCadCylinder = cad_feature_id(66),
  kCadPlane = cad_feature_id(67),
  kCadDimension = cad_feature_id(68),
  kCadFrame = cad_feature_id(69),
  kCadSphere = cad_feature_id(70),
  kCadSlot = cad_feature_id(71),
  kCadComment = cad_feature_id(72),
  kCadNameLabel = cad_feature_id(73),
};

}  // namespace qt7
