#include "qt7/interpreter/run/dispatch_table.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"

namespace qt7 {
namespace {

std::vector<HandlerRow> FT;  // sorted by code

auto place_of(int32_t code) {
  return std::lower_bound(FT.begin(), FT.end(), code,
                          [](const HandlerRow& row, int32_t wanted) { return row.code < wanted; });
}

int N_NOOP(Co& co, int) {
  lprintf(0x4000, "Command is a NOOP: %d\n", co.comm_opt_num);
  return 0;
}

int N_SYNTAX(Co&, int) { return kErrSyntax; }

constexpr int32_t kIdleCodes[] = {
    op::kVersion,     op::kScanNone,      op::kExecText,       op::kExecProgram,
    op::kDeleted,     op::kScanSetup,     op::kScanTolerance,  op::kScanPoint,
    op::kComment,     op::kTextRemark,    op::kAlignState,     op::kMacroPoint,
    op::kMacro2dLine, op::kMacroCircle,   op::kMacroPlane,     op::kMacroCylinder,
    op::kMacroCone,   op::kMacroSphere,   op::kMacro3dLine,    op::kMacroPointCircle,
    op::kMacroCenter, op::kMacroSurface,  op::kMacroEdge,      op::kMacroHole,
    op::kMacroStud,   op::kMacroSlot,     op::kMacroReport,    op::kMacroPage,
    op::kMacroFile,   op::kMacroStdPlane, op::kMacroRefLength, op::kMacroNoLength,
    op::kMacroNewTip, op::kMacroOneTip,   op::kMacroTaper,     op::kMacroLocate,
    op::kPerformMark, op::kPerformSync,   op::kPerformNothing, op::kMacroAfr};

}  // namespace

void add_handlers(std::span<const HandlerRow> rows) {
  for (const HandlerRow& row : rows) {
    const auto place = place_of(row.code);
    if (place != FT.end() && place->code == row.code)
      place->handler = row.handler;
    else
      FT.insert(place, row);
  }
}

void register_text_handlers() {
  std::vector<HandlerRow> rows;
  for (const int32_t code : kIdleCodes) rows.push_back({code, N_NOOP});
  rows.push_back({op::kKeptLine, N_SYNTAX});
  add_handlers(rows);
}

Handler FindFunc(const Co& co) {
  const auto place = place_of(co.comm_opt_num);
  return place != FT.end() && place->code == co.comm_opt_num ? place->handler : nullptr;
}

int FuncTabSize() { return static_cast<int>(FT.size()); }

}  // namespace qt7
