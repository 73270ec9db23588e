#include "xeq/translate/translator.h"

#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/text/text.h"
#include "xeq/tool_driver.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/reply.h"

namespace qt7 {
namespace {

int convert(const Translator& translator, const std::string& option_file) {
  if (const int bad = InitToolGen(upper(translator.name))) return bad;
  TranslatorOptions options;
  if (const int bad = GetGlobals(translator, option_file, options)) return bad;
  const Conversion& conversion = translator.conversions[options.Option];
  if (conversion.flags & Conversion::kReadsProgram)
    if (const int bad = ResetLibGT()) return bad;

  ConversionPaths paths;
  if (const int bad = part_file(options.PartName, options.DXFName, kCadFile, paths.drawing))
    return bad;
  if (const int bad = part_file(options.PartName, options.ScanName, conversion.kind, paths.other))
    return bad;
  const int count = conversion.run(options, paths);
  if (count == kErrDrawingEmpty) return failure_at(count, paths.drawing);
  if (count < 0) return count;
  if (!(conversion.flags & Conversion::kTellsNoCount)) std::printf("%d\n", count);
  return kOk;
}

}  // namespace

double in_other_unit(double length, int from, int to) {
  return from == to ? length : from == 0 ? length / kMmPerInch : length * kMmPerInch;
}

Vec3 in_other_unit(const Vec3& point, int from, int to) {
  return {in_other_unit(point[0], from, to), in_other_unit(point[1], from, to),
          in_other_unit(point[2], from, to)};
}

double TranslatorOptions::DXFToScanUnits(double length) const {
  return in_other_unit(length, DXFUnits, ScanUnits);
}

Vec3 TranslatorOptions::DXFToScanUnits(const Vec3& point) const {
  return in_other_unit(point, DXFUnits, ScanUnits);
}

double TranslatorOptions::ScanToDXFUnits(double length) const {
  return in_other_unit(length, ScanUnits, DXFUnits);
}

Vec3 TranslatorOptions::probing_direction(const Vec3& drawn_point) const {
  const Vec3 way = drawn_point - DirPt;
  const double far = length(way);
  return far == 0 ? Vec3(0, 0, -1) : Vec3(way[0] / far, way[1] / far, way[2] / far);
}

int run_translator(const Translator& translator, int argc, char** argv) {
  if (argc < 2) {
    print_failure(-1, std::string("Usage: ") + translator.name + " infile");
    return 1;
  }
  const int status = convert(translator, argv[1]);
  if (status != kOk) print_failure(status, GetError(status));
  CloseToolGen();
  return exit_status(status);
}

}  // namespace qt7
