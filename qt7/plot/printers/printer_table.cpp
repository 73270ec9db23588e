#include "qt7/plot/printers/printer_table.h"

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"

namespace qt7 {

std::array<PrinterDefinition, kPrinters> PrIn;
std::array<PaperSize, kPrinters> PaIn;
std::array<bool, kPrinters> HavePrinter = {};

namespace {

constexpr std::string_view kCaller = "QT7 Printer Interface";
constexpr double kUsualWidth = 250, kUsualHeight = 196, kUsualRoundness = 0.9609375;

// The words of a line: a text and three whole numbers.
bool take_fields(std::string_view line, std::string_view& text, int32_t (&numbers)[3]) {
  const auto words = split_words(line);
  if (words.size() < 4) return false;
  text = words[0];
  for (int i = 0; i < 3; ++i) {
    const auto number = parse_integer(words[i + 1]);
    if (!number) return false;
    numbers[i] = static_cast<int32_t>(*number);
  }
  return true;
}

bool read_setup(const std::string& path, PrinterDefinition& record) {
  std::string bytes;
  if (read_file(path, bytes)) return false;
  const auto lines = split_lines(bytes);
  std::string_view code_file, paper;
  int32_t model[3], page[3];
  if (lines.size() < 3 || !take_fields(lines[1], code_file, model) ||
      !take_fields(lines[2], paper, page))
    return false;
  record = {model[0], model[1], model[2], page[2], page[0], page[1], lines[0], code_file, paper};
  return true;
}

}  // namespace

double CRTXWIDTH = kUsualWidth, CRTXHEIGHT = kUsualHeight, CRTXROUNDNESS = kUsualRoundness;

std::string printer_setup_file(int printer) { return "/u/tmp/P" + std::to_string(printer + 1); }

int WritePrinterSetupData(const PrinterDefinition& record, int printer) {
  return replace_file(
      printer_setup_file(printer),
      format_text("%s\n%s %d %d %d\n%s %d %d %d\n", record.description.c_str(),
                  record.code_file.c_str(), record.kind, record.fonts, record.colour,
                  record.paper.c_str(), record.x_resolution, record.y_resolution, record.feed));
}

void ReadPrinterSetupData(PrinterDefinition& record, int printer) {
  record = {};
  HavePrinter[printer] = read_setup(printer_setup_file(printer), record);
}

bool is_pen_plotter(int printer) {
  return HavePrinter[printer] && PrIn[printer].kind == kPenPlotter;
}

bool GetPageSize(std::string_view paper, int printer) {
  ReadCodeFile(kCaller, PrIn[printer].code_file);  // without it the margins are the usual ones
  return find_paper(kCaller, paper, PaIn[printer]);
}

void GetXScreenSize() {
  CRTXWIDTH = kUsualWidth;
  CRTXHEIGHT = kUsualHeight;
  CRTXROUNDNESS = kUsualRoundness;
  InitConfigure();  // without a file the usual settings count
  const char* screen = TextConf(setting::kScreenType);
  const auto lines = OPENDATAFILE(kCaller, "SCREEN");
  if (!lines) return;
  for (const std::string& line : *lines) {
    const auto words = split_words(line);
    std::optional<double> sizes[3];
    for (std::size_t i = 0; i < 3 && i + 1 < words.size(); ++i)
      sizes[i] = parse_number(words[i + 1]);
    if (!std::ranges::all_of(sizes, [](const auto& size) { return size > 0; })) {
      std::printf("QT7: Bad SCREEN line: %s\n", line.c_str());
    } else if (screen && words[0] == screen) {
      CRTXWIDTH = *sizes[0];
      CRTXHEIGHT = *sizes[1];
      CRTXROUNDNESS = *sizes[2];
      return;
    }
  }
}

void InitPrinterSettings() {
  for (int printer = 0; printer < kPrinters; ++printer) {
    ReadPrinterSetupData(PrIn[printer], printer);
    GetPageSize(PrIn[printer].paper, printer);
  }
  GetXScreenSize();
}

int ReMapDev(int device) {
  switch (device) {
    case 1:
    case 4:
    case 8:
    case 9:
      return 1;
    case 2:
    case 10:
    case 11:
      return 2;
    default:
      return 0;
  }
}

void GetPageSizeIN(int device, double& width, double& height) {
  constexpr double kSafety = 0.05;
  const PaperSize& paper = PaIn[ReMapDev(device)];
  width = paper.width - paper.unprintable_width - kSafety;
  height = paper.height - paper.unprintable_height - kSafety;
}

void GetPageSizeMM(int device, double& width, double& height) {
  GetPageSizeIN(device, width, height);
  width *= kMmPerInch;
  height *= kMmPerInch;
}

void GetPageSizePX(int device, double& width, double& height) {
  GetPageSizeIN(device, width, height);
  width *= PrIn[ReMapDev(device)].x_resolution;
  height *= PrIn[ReMapDev(device)].y_resolution;
}

int GetTractorSingle(int device) { return PrIn[ReMapDev(device)].feed; }

}  // namespace qt7
