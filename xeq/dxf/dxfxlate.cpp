// Converts between DXF drawings and scans, models and plots, as its option file says.
#include "qt7/foundation/files/file_kinds.h"
#include "xeq/dxf/conversions.h"

int main(int argc, char** argv) {
  using namespace qt7;
  static constexpr Conversion SOption[] = {
      {"SCANTODXF", kScanFile, dxf::ScanToDXF, Conversion::kReadsProgram},
      {"DXFPOINTSTOSCAN", kScanFile, dxf::DXFPointsToScan, Conversion::kNeedsReference},
      {"DXFCURVESTOSCAN", kScanFile, dxf::DXFCurvesToScan, Conversion::kNeedsReference},
      {"DXFTOLLF", kCadFile, dxf::DXFToLLF, Conversion::kTellsNoCount},
      {"DXFTOPLOT", kPlotFile, dxf::DXFToPlot},
      {"LLFTODXF", kCadFile, dxf::LLFToDXF, Conversion::kReadsProgram}};
  return run_translator({"dxfxlate", "DXFNAME", SOption}, argc, argv);
}
