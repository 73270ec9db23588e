// Those that carry their nominal values become today's commands.
#include "qt7/measure/sheet/older_sheet.h"

#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/interpreter/older/native_command.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/measure/sheet/sheet_state.h"

namespace qt7 {
namespace {

using older::NativeCommand;

// First switch words of lists.
constexpr int kSlotPointWords = 165, kAxisWords = 183, kPlaneWords = 187, kSamplingWords = 487;
enum Sampling : int { kNever, kWhileLearning, kAlways };

int choice(const Co& co, int slot) { return given(co, slot) ? co.ar[slot].u.i : 0; }

NativeCommand measurement(Co& co, int sampling = kNever) {
  NativeCommand native(co, native_code(co.comm_opt_num));
  return native.take_label().set(1, GetSwitch(kSamplingWords + sampling), sampling);
}

// METAL/SURFACE
int N_80400(Co& co) {
  enum { kVector, kAxis, kExecute };
  const int how = choice(co, 0), axis = choice(co, 7);
  NativeCommand surface = measurement(co, how <= kAxis      ? kNever
                                          : how == kExecute ? kAlways
                                                            : kWhileLearning);
  if (how == kAxis)
    surface.set(2, GetSwitch(kAxisWords + axis), axis + 1);
  else
    surface.set(2, "VECTOR");
  return surface.take(3, 1, 6).run();
}

NativeCommand edge(Co& co) {
  enum { kByPlane = 1, kSampled = 2 };
  const int how = choice(co, 0), plane = choice(co, 10);
  NativeCommand native = measurement(co, how & kSampled ? choice(co, 11) : kNever);
  if (how & kByPlane)
    native.set(2, GetSwitch(kPlaneWords + plane), plane);
  else
    native.set(2, "VECTOR");
  return native.take(3, 1, 6);
}

// METAL/EDGE
int N_80401(Co& co) { return edge(co).run(); }

// METAL/EDGE_SHAFT has an overhang of its own.
int N_80402(Co& co) {
  const double before = sm.DefOverhang;
  int result = NativeCommand(co, op::kSheetMetalSetup).take_as_written(1, 9).run();
  if (result == kOk) result = edge(co).take(0, 7).run();
  sm.DefOverhang = before;
  propose_sheet_settings();
  return result;
}

// METAL/HOLE
int N_80403(Co& co) {
  NativeCommand hole = measurement(co);
  hole.take(0, 8).take(2, 0).take(3, 1, 3).take(6, 5, 3).take(9, 4);
  if (given(co, 9)) return hole.take(10, 9, 2).run();
  double end = 270 * CCDEGTORAD;
  UserAxis(kAngle, end);
  return hole.set_number(10, "0", 0).set_number(11, "270", end).run();
}

// METAL/STUD
int N_80404(Co& co) {
  constexpr int kLeastPoints = 6;
  NativeCommand stud = measurement(co);
  stud.take(0, 9).take(2, 0).take(3, 1, 3).take(6, 5, 3).take(9, 4).take(10, 8).take(11, 10, 2);
  if (choice(co, 0) < kLeastPoints) stud.set(2, "6", kLeastPoints);
  return stud.run();
}

// METAL/SLOT
int N_80405(Co& co) {
  const int points = choice(co, 12);
  NativeCommand slot = measurement(co);
  slot.take(0, 11).set(2, GetSwitch(kSlotPointWords + points), points).set(3, "YES", 1);
  return slot.take(4, 0, 3).take(7, 8, 3).take(10, 3, 5).run();
}

template <int (*start)(Co&)>
int measure(Co& co, int done) {
  return done ? older::DalvoToQT7(co, native_code(co.comm_opt_num), done) : start(co);
}

}  // namespace

void register_older_sheet_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kMetalSurface, measure<N_80400>},   {op::kMetalEdge, measure<N_80401>},
      {op::kMetalEdgeShaft, measure<N_80402>}, {op::kMetalHole, measure<N_80403>},
      {op::kMetalStud, measure<N_80404>},      {op::kMetalSlot, measure<N_80405>}};
  add_handlers(kRows);
  register_measurements_at_nominal();
}

}  // namespace qt7
