// What a recall arrow lists, by the words that macros and the command tables use.
#pragma once
#include <string_view>

namespace qt7 {

// clang-format off
enum RecallList {
  kNoList, kTipFileList, kAlignmentFileList, kOpenLibraryList, kHitFileList, kTemplateList,
  kNominalFileList, kShellProgramList, kMacroList, kTipList, kIconList, kToolList, kReadPortList,
  kWriteDeviceList, kCloseDeviceList, kReadDeviceList, kWritePortList, kSubroutineList,
  kFeatureFileList, kToleranceTableList, kReportFormatList, kFormFileList, kPlotFileList, kScanList,
  kLabelList, kTextFileList, kTextVariableList, kAlignmentList, kLastScanList,
  kAllFeaturesList, kPointList, kLineList, kPlaneList, kCircleList, kSphereList, kCylinderList,
  kConeList, kSlotList, kSpecialList, kPlacedList, kDirectedList,
  kAlignmentProgramList, kUserTextList, kDrawingList, kDescriptionList, kConverterList, kFitsList,
  kCurvePointList, kModelList, kDxfList, kVdaList,
  kLineTableList, kTextTableList, kDimensionTableList, kFrameTableList, kLayerList, kBlockList,
  kViewList,
  kCadTextList, kCadLineList, kCadPolylineList, kCadPointList, kCadArcList, kCadConeList,
  kCadCylinderList, kCadPlaneList, kCadDimensionList, kCadFrameList, kCadSphereList, kCadSlotList,
  kAllCadList, kColourList, kNoYesList, kIgesList,
  kCadArcCylinderList, kCadLevelList, kCadAxisList, kCadOriginList, kPlotFontList, kPromptList,
  kFileFeatureList, kCadNameList, kCadVectorList, kCadConeCylinderList, kCadPlaceList,
  kCadLineCylinderList, kCadPointPlaneList, kCadLinePlaneList, kEverythingList,
  kRecallLists
};
// clang-format on

// What a field lists of the file that the field before it names.
enum ListOfFile { kAlignmentsOfFile = 10, kFeaturesOfFile = 11 };

int recall_list(std::string_view word);   // -1: there is no such word
int list_of_file(std::string_view word);  // the same
int file_kind_of_list(int list);          // -1: it shows no directory

}  // namespace qt7
