// Converts between VDA-FS files and scans and plots, as its option file says.
#include "qt7/foundation/files/file_kinds.h"
#include "xeq/vda/conversions.h"

int main(int argc, char** argv) {
  using namespace qt7;
  static constexpr Conversion SOption[] = {
      {"SCANTOPOINT", kScanFile, vda::ScanToVDA, Conversion::kReadsProgram},
      {"POINTSTOSCAN", kScanFile, vda::VDAPointsToScan, Conversion::kNeedsReference},
      {"TOLLF", kCadFile, vda::VDAToLLF, Conversion::kTellsNoCount},
      {"TOPLOT", kPlotFile, vda::VDAToPlot}};
  return run_translator({"vdaxlate", "VDANAME", SOption}, argc, argv);
}
