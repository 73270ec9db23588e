// The three printers as their drivers describe them, the size of a page, and the screen's.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/fixed_text.h"
#include "qt7/plot/printers/printer_files.h"

namespace qt7 {

inline constexpr int kPrinters = 3;  // printer, plotter, pen plotter

enum PaperFeed : int32_t { kSingleSheets = 0, kTractorFeed = 1 };
enum PrinterKind : int32_t { kDotMatrix = 0, kLaser = 1, kPenPlotter = 2 };

struct PrinterDefinition {
  int32_t kind = kDotMatrix;
  int32_t fonts = 'E';  // 'K' Japanese
  int32_t colour = 0;
  int32_t feed = kTractorFeed;
  int32_t x_resolution = 120, y_resolution = 72;
  FixedText<40> description = {"? Unknown Printer ?"};
  FixedText<16> code_file = {"dotprintBW"};
  FixedText<24> paper = {"A"};
};

extern std::array<PrinterDefinition, kPrinters> PrIn;
extern std::array<PaperSize, kPrinters> PaIn;
extern std::array<bool, kPrinters> HavePrinter;  // its driver has described it
bool is_pen_plotter(int printer);                // it would take text for instructions
extern double CRTXWIDTH, CRTXHEIGHT, CRTXROUNDNESS;

// A driver describes its printer in this file, which is whole as soon as it exists.
std::string printer_setup_file(int printer);
[[nodiscard]] int WritePrinterSetupData(const PrinterDefinition& record, int printer);
void ReadPrinterSetupData(PrinterDefinition& record, int printer);

void InitPrinterSettings();
bool GetPageSize(std::string_view paper, int printer);
void GetXScreenSize();

int ReMapDev(int device);  // the printer of an output device
// The printable part of the page of a device's printer: in inches, millimetres, dots.
void GetPageSizeIN(int device, double& width, double& height);
void GetPageSizeMM(int device, double& width, double& height);
void GetPageSizePX(int device, double& width, double& height);
int GetTractorSingle(int device);

}  // namespace qt7
