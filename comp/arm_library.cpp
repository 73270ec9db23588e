#include "comp/arm_library.h"

#include <cmath>
#include <cstdarg>

namespace qt7::comp {
namespace {

enum Result {
  kLoaded = 2,
  kModeSet = 1,
  kNotLoaded = -1,
  kNoBendingTables = -2,
  kUnknownMode = -3,
  kNoLongAxis = -5,
};
constexpr const char* kBendingFiles[] = {"Rcxfile.txt", "Fzyfile.txt", "Rmxfile.txt"};
constexpr std::size_t kLongAxisValues = 200;

}  // namespace

int ArmLibrary::load(const char* file, int arm) {
  trace("In InitCompens arm %d", arm);
  trace("In InitCompens global arm %d", machine_.arm);
  trace("In InitCompens Compens filename%s", file ? file : "");
  const auto shapes = read_bending_shapes();
  const auto axes = file ? read_axes(file, layout_) : std::nullopt;
  if (!shapes || !axes) return kNotLoaded;
  shapes_ = *shapes;
  machine_.axes = *axes;
  machine_.mode = ArmMode::kPlain;
  machine_.arm = arm;
  return kLoaded;
}

int ArmLibrary::set_mode(int mode) {
  trace("SetCompensMode");
  trace(mode_trace_, mode);
  const int result = change_mode(mode);
  if (result == kModeSet) trace("Fine SetCompensMode");
  return result;
}

int ArmLibrary::change_mode(int number) {
  const auto mode = static_cast<ArmMode>(number);
  if (mode < ArmMode::kBendingProfile || mode > ArmMode::kLongAxis) return kUnknownMode;
  if (mode == ArmMode::kBendingProfile && !load_bending_tables()) return kNoBendingTables;
  if (mode == ArmMode::kLongAxis && !load_long_axis()) return kNoLongAxis;
  machine_.mode = mode;
  return kModeSet;
}

// Both modes divide by lengths of the axes, and are refused where those are 0.
bool ArmLibrary::load_bending_tables() {
  const auto& [x, y, z] = machine_.axes;
  if (!std::isnormal(y.reference - y.start) || !std::isnormal(z.reference - z.start)) return false;
  std::array<StepTable, 3> tables;
  for (std::size_t i = 0; i < tables.size(); ++i) {
    const auto table = read_step_table(kBendingFiles[i], shapes_[i]);
    if (!table) return false;
    tables[i] = *table;
  }
  machine_.bending = tables;
  return true;
}

bool ArmLibrary::load_long_axis() {
  const auto table = read_step_table("LXXD1.DAT", {kLongAxisValues, machine_.axes[0].step});
  if (!table || !std::isnormal(machine_.axes[1].reference)) return false;
  machine_.long_axis = *table;
  return true;
}

void ArmLibrary::correct(int type, const double extension[3], double point[3]) {
  if (trace_) {
    trace("Coord ricevute: %f %f %f", point[0], point[1], point[2]);
    trace("Prolunga: %f %f %f", extension[0], extension[1], extension[2]);
    trace("Coord zeta traslata: %f", arm_height(machine_, point));
    trace("Braccio: %d", machine_.arm);
  }
  correct_arm_point(machine_, type, extension, point);
  trace("Coord compensate: %f %f %f", point[0], point[1], point[2]);
}

void ArmLibrary::open_trace(const char* open_mode) {
  close_trace();
  if (trace_wanted()) trace_ = std::fopen("TRACE.WCP", open_mode);
}

void ArmLibrary::close_trace() {
  if (trace_) std::fclose(trace_);
  trace_ = nullptr;
}

void ArmLibrary::trace(const char* format, ...) {
  if (!trace_) return;
  va_list values;
  va_start(values, format);
  std::vfprintf(trace_, format, values);
  va_end(values);
  std::fputc('\n', trace_);
  std::fflush(trace_);
}

}  // namespace qt7::comp
