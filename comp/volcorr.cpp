#include "comp/volcorr.h"

#include <algorithm>
#include <cstdio>
#include <new>

#include "comp/text_numbers.h"
#include "comp/whole_file.h"
#include "tc/error_model.h"

namespace qt7::comp {
namespace {

constexpr const char* kMapFile = "comp.dat";
constexpr int kMostSamples = 200, kMostRotarySamples = 180, kLargestKindWord = 0xFF;
constexpr int kBridgeAndHorizontal = kBridge | kHorizontal;
enum Direction { kFromMachine = 0, kToMachine = 1 };

struct Compensation {
  TableFile map;
  double lower[3] = {}, upper[3] = {}, clamp[3] = {}, temperatures[4] = {};
  double part_coefficient = 1.15e-05;
  int unit = 0;

  ErrorGrid grid() const {
    return map.columns.empty() ? ErrorGrid() : ErrorGrid(&map.head, map.columns.data());
  }
} compensation;

int machine_kind(int word) { return word & ~(kExplicitCounts | kRotary); }

// The formulas are those of the compensation server. It chooses them by single bits and this
// library by the whole kind, and here the rotary table's errors never count.
int16_t server_type(int word) {
  switch (const int kind = machine_kind(word)) {
    case kBridge:
    case kHorizontal:
    case kMicroKwq:
    case kBridgeport:
      return static_cast<int16_t>(kind);
    case kBridgeAndHorizontal:
      return kExplicitCounts | kBridgeAndHorizontal;
    default:
      return 0;
  }
}

std::vector<double> values_in(std::string_view bytes) {
  const bool is_text = !numbers_in(bytes.substr(0, bytes.find('\n'))).empty();
  return is_text ? numbers_in(bytes) : doubles_in(bytes);
}

// Why the map can't be loaded; null when it is.
const char* load(TableFile& map) try {
  const auto bytes = whole_file(kMapFile);
  if (!bytes) return "Error opening comp file, cannot find";
  const auto with_extra_x = [](int word) { return machine_kind(word) == kBridgeAndHorizontal; };
  if (!read_table(values_in(*bytes), map, with_extra_x) || map.head.type > kLargestKindWord ||
      map.head.samples > kMostSamples || map.head.rotary_samples > kMostRotarySamples)
    return "Error reading comp file, illegal format";
  map.head.type = server_type(map.head.type);
  return nullptr;
} catch (const std::bad_alloc&) {
  return "Error reading comp file, low memory";
}

void correct(const double* point, const double* probe_offset, Direction direction, double* result) {
  CorrectionRequest request;
  std::copy_n(point, 3, request.point);
  std::copy_n(probe_offset, 3, request.probe);
  request.direction = direction;
  volcomp(compensation.grid(), request);
  std::copy_n(request.point, 3, result);
}

}  // namespace
}  // namespace qt7::comp

using namespace qt7::comp;

int Trevam_Initialize_Volcomp() {
  std::puts("In Initialize_Trevam_Volcomp");
  Compensation fresh;
  if (const char* failure = load(fresh.map)) {
    std::printf("%s\nError opening volcomp file %s\n", failure, kMapFile);
    return 1;
  }
  compensation = std::move(fresh);
  return 0;
}

int Trevam_ReloadComp(const char*) { return 1; }

void Trevam_CompensateFromCMM(const double* machine, const double* probe_offset, double* result) {
  correct(machine, probe_offset, kFromMachine, result);
}

void Trevam_CompensateToCMM(const double* point, const double* probe_offset, double* result) {
  correct(point, probe_offset, kToMachine, result);
}

int Trevam_VolOffset(const double* position, const double* target, double* out) {
  return qt7::VolOffset(compensation.grid(), position, target, out) ? 0 : 1;
}

void Trevam_ReportProbeOffset(double* out) {
  if (out) compensation.grid().compoffset(out);
}

int Trevam_SetLimits(const double* lower, const double* upper) {
  std::copy_n(lower, 3, compensation.lower);
  std::copy_n(upper, 3, compensation.upper);
  return 3;
}

void Trevam_PartCoefficient(double per_degree) { compensation.part_coefficient = per_degree; }

void Trevam_Temperature(const double* values) { std::copy_n(values, 4, compensation.temperatures); }

void Trevam_ReportTemperature(double* out) { std::copy_n(compensation.temperatures, 4, out); }

void Trevam_SetClamp(const double* values) { std::copy_n(values, 3, compensation.clamp); }

void Trevam_SetUnits(int unit) { compensation.unit = unit; }
