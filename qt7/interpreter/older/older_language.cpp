// The translations that only rename a command or move its arguments, one row each.
#include "qt7/interpreter/older/older_language.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/commands/nominal_commands.h"
#include "qt7/interpreter/older/calculations.h"
#include "qt7/interpreter/older/listing.h"
#include "qt7/interpreter/older/native_command.h"
#include "qt7/interpreter/run/dispatch_table.h"

namespace qt7 {
namespace {

using older::NativeCommand;

// Commands whose arguments stand where the native one has them.

constexpr int kNone = -1;
struct Renaming {
  int32_t code, native;
  int unused_slot = kNone;
};
constexpr Renaming kRenamings[] = {
    {op::kAutoCircle, op::kGeomCircle},
    {op::kAutoSphere, op::kGeomSphere},
    {op::kAutoCylinder, op::kGeomCylinder},
    {op::kAutoCone, op::kGeomCone},
    {op::kAutoSlot, op::kGeomSlot},
    {op::kAutoTip, op::kTipqualSphere},
    {op::kAutoShaft, op::kTipqualSphere},
    {op::kTheoreticalLine, op::kDefineLine},
    {op::kTheoreticalCircle, op::kDefineCircle},
    {op::kTheoreticalPlane, op::kDefinePlane},
    {op::kTheoreticalSphere, op::kDefineSphere},
    {op::kTheoreticalCone, op::kDefineCone},
    {op::kTheoreticalPoint, op::kDefinePoint},
    {op::kPerformNext, op::kLoopEnd},
    {op::kPerformCall, op::kExecSubroutine},
    {op::kPerformStart, op::kSubroutineStart},
    {op::kPerformReturn, op::kSubroutineEnd},
    {op::kPerformJump, op::kGoto},
    {op::kPerformOnError, op::kOnErrorGeneral},
    {op::kPerformStop, op::kProgramPause, 0},
    {op::kPerformWait, op::kProgramDelay},
    {op::kStoreFetch, op::kFeatureMerge},
    {op::kStoreKeep, op::kFeatureSave},
    {op::kStoreClear, op::kFeatureKeep},
    {op::kStoreValue, op::kFeatureSet},
    {op::kControlNoAlignment, op::kAlignOff},
    {op::kControlSphereSize, op::kTipqualDiameter},
    {op::kControlSpherePlace, op::kTipqualPosition},
    {op::kControlTipAlong, op::kQualifyDirection},
    {op::kControlTipMirror, op::kQualifyMirror},
    {op::kControlTipReset, op::kQualifyReset},
    {op::kControlTipRelate, op::kTipqualRelate, 1},
    {op::kControlTipNew, op::kTipqualTip},
    {op::kSignalIfbyte, op::kMemoryByteTest},
    {op::kRackChange, op::kToolChange, 0},
};

int rename(Co& co, int done) {
  const Renaming& row = *std::ranges::find(kRenamings, co.comm_opt_num, &Renaming::code);
  if (row.unused_slot != kNone) set_status(co, row.unused_slot, kErrArgumentEmpty);
  return older::DalvoToQT7(co, row.native, done);
}

// Commands whose arguments move. A row serves the codes from `first` to `last`.

struct Source {
  enum Kind { kEmpty, kOlderSlot, kAsWritten, kConstant, kOptionUp, kOptionDown } kind;
  int value = 0;
  const char* text = "";
};
constexpr Source kEmpty = {Source::kEmpty};
constexpr Source old(int slot) { return {Source::kOlderSlot, slot}; }
constexpr Source as_written(int slot) { return {Source::kAsWritten, slot}; }
constexpr Source word(const char* text, int value = 0) { return {Source::kConstant, value, text}; }
// The older option word; its value counts up from the row's first code, or down to its last.
constexpr Source kOption = {Source::kOptionUp}, kOptionDown = {Source::kOptionDown};
constexpr Source kPrinter = word("PRINTER", 2), kScreen = word("SCREEN", 1);

struct Moves {
  int32_t first, last, native;
  std::vector<Source> slots;
};
// Where two rows serve a code, both are run.
const Moves kMoves[] = {
    {op::kRotaryShortest, op::kRotaryByAngle, op::kMoveTable, {kOption, old(0)}},
    {op::kRotaryAlignOn, 0, op::kSetupCompensate, {kEmpty, kEmpty, word("ON", 1)}},
    {op::kRotaryAlignOff, 0, op::kSetupCompensate, {kEmpty, kEmpty, word("OFF")}},
    {op::kControlSpeedReset, 0, op::kSetupDevice, {word("0")}},
    {op::kControlSpeedFull, 0, op::kSetupDevice, {word("1", 1)}},
    {op::kControlJoystick, 0, op::kServoControl, {word("JOYSTICK", 2)}},
    {op::kControlProbeOff, 0, op::kProbeState, {word("OFF")}},
    {op::kControlProbeOn, 0, op::kProbeState, {word("ON", 1)}},
    {op::kControlTouchProbe, 0, op::kProbeType, {word("TTP", 1)}},
    {op::kControlForms, 0, op::kSetupDefault, {kEmpty, kEmpty, old(0), old(1)}},
    {op::kWhenEq, op::kWhenLe, op::kBranchTest, {old(0), kOption, old(1), old(2)}},
    {op::kAxisnominalX, op::kAxisnominalM, op::kReportNominal, {kOption, old(0)}},
    {op::kAxisnominalT, 0, op::kReportNominal, {word("T"), old(0)}},
    {op::kTolrangeX, op::kTolrangeT, op::kReportNominal, {kOption, kEmpty, old(0), old(1)}},
    {op::kTolrangeD, 0, op::kReportNominal, {word("P"), kEmpty, old(0), old(1)}},
    {op::kRackExtend, op::kRackDisable, op::kToolRack, {kOptionDown}},
    {op::kSignalBit, 0, op::kMemoryBitSet, {old(0), word("ASSIGN"), old(1)}},
    {op::kSignalIfbit, 0, op::kMemoryBitTest, {old(0), word("EQ"), old(1), old(2)}},
    {op::kSignalWaitbit, 0, op::kMemoryBitWait, {old(0), word("EQ"), old(1), word("1", 1)}},
    {op::kSignalByte, 0, op::kMemoryByteSet, {old(0), word("ASSIGN"), old(1)}},
    {op::kListingSummary, 0, op::kFileSummary, {word("YES", 1), kPrinter}},
    {op::kListingBanner, 0, op::kFileBanner, {kPrinter}},
    {op::kListingPage, 0, op::kFileNewPage, {old(0), kPrinter}},
    {op::kListingSkip, 0, op::kFileSkip, {old(0), kPrinter}},
    {op::kListingHeader, 0, op::kFilePartHeader, {old(0), kPrinter}},
    {op::kListingDecimals,
     0,
     op::kFileConfigure,
     {kEmpty, kEmpty, kEmpty, old(0), old(1), kPrinter}},
    {op::kListingLayout,
     0,
     op::kFileConfigure,
     {old(1), old(2), old(3), kEmpty, kEmpty, old(0), old(4)}},
    {op::kListingScreen, 0, op::kTextWrite, {kScreen, old(0)}},
    {op::kListingPrinter, 0, op::kTextWrite, {kPrinter, old(0)}},
    {op::kListingBoth, 0, op::kTextWrite, {kScreen, old(0)}},
    {op::kListingBoth, 0, op::kTextWrite, {kPrinter, old(0)}},
    {op::kMetalSetup,
     0,
     op::kSheetMetalSetup,
     {word("4", 4), as_written(0), old(1), kEmpty, kEmpty, word("NO"), old(2)}},
    {op::kMetalShaft,
     0,
     op::kSheetMetalShaft,
     {old(0), old(3), old(4), old(5), word("0"), word("0")}},
};

int32_t last_code(const Moves& row) { return std::max(row.first, row.last); }

int run_row(const Moves& row, Co& co) {
  NativeCommand native(co, row.native);
  int slot = 0;
  for (const Source& source : row.slots) {
    switch (source.kind) {
      case Source::kEmpty:
        break;
      case Source::kOlderSlot:
        native.take(slot, source.value);
        break;
      case Source::kAsWritten:
        native.take_as_written(slot, source.value);
        break;
      case Source::kConstant:
        native.set(slot, source.text, source.value);
        break;
      case Source::kOptionUp:
        native.set(slot, co.Option, co.comm_opt_num - row.first);
        break;
      case Source::kOptionDown:
        native.set(slot, co.Option, row.last - co.comm_opt_num);
    }
    ++slot;
  }
  return native.run();
}

int move_arguments(Co& co, int) {
  for (const Moves& row : kMoves)
    if (co.comm_opt_num >= row.first && co.comm_opt_num <= last_code(row))
      if (const int result = run_row(row, co)) return result;
  return kOk;
}

// Those that need a little more

// STORE/IMPORT
int N_80307(Co& co, int) {
  NativeCommand read(co, op::kFeatureRead);
  read.record().Label = co.ar[1].arg.view();
  return read.take(0, 0).run();
}

// PERFORM/TERMINAL and PERFORM/BACKGROUND
int N_80316(Co& co, int) {
  NativeCommand external(co, op::kExecExternal);
  external.take(0, 0).set(1, co.Option, co.comm_opt_num == op::kPerformTerminal);
  for (int slot = 1; slot < std::min(co.num_args_act, kMaxArguments - 1); ++slot)
    external.take(slot + 1, slot);
  return external.run();
}

// CONTROL/PAUSE_OFF and CONTROL/PAUSE_ON
int N_80356(Co& co, int) {
  constexpr int kFirstWord = 60;
  const int on = co.comm_opt_num == op::kControlPauseOn;
  const int slot = co.ar[0].u.i == 0 ? 1 : 2;
  return NativeCommand(co, op::kSetupDevice).set(slot, GetSwitch(kFirstWord + on), on).run();
}

// STORE/RECALL: a feature, else a file of hits, else a scan of that name.
int N_80375(Co& co, int) {
  Co tried = co;  // a failure of the first two is no fault of the argument
  if (NativeCommand(tried, op::kRecallFeature).take(0, 0).run() == kOk) return kOk;
  if (co.ar[1].ArgError && co.ar[1].ArgError != kErrArgumentEmpty) return co.ar[1].ArgError;
  const auto recall_hits = [](Co& from, int32_t code, int first_slot) {
    NativeCommand recall(from, code);
    recall.take(0, 0).take(first_slot, 1).take(first_slot + 1, 2);
    if (!given(from, 1)) recall.set(first_slot, "1", 1);
    return recall.run();
  };
  tried = co;
  if (recall_hits(tried, op::kRecallBuffer, 1) == kOk) return kOk;
  return recall_hits(co, op::kRecallContour, 2);
}

// NOMINAL/SLOT
int N_80418(Co& co, int) {
  NativeCommand slot(co, op::kNominalSlot);
  int place = 0;
  for (const int source : {1, 2, 3, 4, 5, 6, 10, 11, 7, 8, 9, 0}) slot.take(place++, source);
  return slot.take_label().run(N_7101);
}

// NOMINAL/CIRCLE, which is given by its radius
int N_80419(Co& co, int) {
  constexpr int kSlots = 10, kRadius = 6;
  NativeCommand circle(co, op::kNominalCircle);
  for (int slot = 0; slot < kSlots; ++slot) circle.take(slot, slot);
  const double diameter = 2 * co.ar[kRadius].u.d;
  circle.set_number(kRadius, format_text("%.6lf", diameter), diameter);
  return circle.take_label().run(N_7101);
}

}  // namespace

int32_t native_code(int32_t code) {
  // Their translations stand with the sheet-metal commands.
  constexpr int32_t kSheetMetal[] = {op::kSheetMetalSurface, op::kSheetMetalEdge,
                                     op::kSheetMetalEdge,    op::kSheetMetalHole,
                                     op::kSheetMetalStud,    op::kSheetMetalSlot};
  if (code >= op::kMetalSurface && code <= op::kMetalSlot)
    return kSheetMetal[code - op::kMetalSurface];
  const auto row = std::ranges::find(kRenamings, code, &Renaming::code);
  return row == std::end(kRenamings) ? code : row->native;
}

void register_older_handlers() {
  std::vector<HandlerRow> rows = {
      {op::kStoreImport, N_80307},       {op::kPerformTerminal, N_80316},
      {op::kPerformBackground, N_80316}, {op::kControlPauseOff, N_80356},
      {op::kControlPauseOn, N_80356},    {op::kStoreRecall, N_80375},
      {op::kNominalCylinder, N_7101},    {op::kNominalSlot, N_80418},
      {op::kNominalCircle, N_80419}};
  for (const Renaming& row : kRenamings) rows.push_back({row.code, rename});
  for (const Moves& row : kMoves)
    for (int32_t code = row.first; code <= last_code(row); ++code)
      rows.push_back({code, move_arguments});
  add_handlers(rows);
  older::register_calculations();
  older::register_listing();
}

}  // namespace qt7
