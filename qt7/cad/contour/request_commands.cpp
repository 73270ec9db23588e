// The contour commands that are requests to the analysis program: one row each.
#include <algorithm>
#include <vector>

#include "qt7/cad/contour/arguments.h"
#include "qt7/cad/contour/delivery.h"
#include "qt7/cad/contour/exchange.h"
#include "qt7/cad/contour/handlers.h"
#include "qt7/cad/contour/settings.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/last_scans.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"

namespace qt7::contour {
namespace {

// What the rows below can't say.

void take_overlay(const Co& co, int slot) {
  constexpr int kGrid = 3;
  take_choices(co, std::array{WordChoice{slot, kOverlayWord, {6, 1, 2, 0, 5}}});
  if (choice(co, slot) == kGrid) Set_GridOverlay();
}

// CONTOUR/GRAPHIC
int N_13405(Co& co, Record&) {
  take_overlay(co, 5);
  return kOk;
}

// CONTOUR/GRAPHIC_COMP
int N_13407(Co& co, Record& record) {
  if (given(co, 8))
    (record.opt[kEnlargementWord] == 1 ? record.gcomp_a : record.gcomp_b) = co.ar[8].u.d;
  take_overlay(co, 10);
  return kOk;
}

// CONTOUR/BESTFIT
int N_13409(Co& co, Record& record) {
  const bool from_values = choice(co, 4) == 1;
  if (!from_values)
    std::ranges::fill(record.fit_values, 0);
  else if (const int error = take_values(co, 5, record.fit_values))
    return error;
  record.opt[kFitStartWord] = from_values ? 2 : 1;
  return kOk;
}

// CONTOUR/MOVE
int N_13410(Co& co, Record& record) {
  const bool repeats = choice(co, 2) == 1;
  auto& shift = repeats ? record.xform_b : record.xform_a;
  const int no_shift = check_values(co, 3, shift, kErrAutoArgumentEmpty);
  const int no_count = repeats ? check_value(co, 6, record.xform_int) : kOk;
  if (no_shift || no_count) return no_shift ? no_shift : no_count;
  store_values(co, 3, shift);
  if (repeats && given(co, 6)) record.xform_int = co.ar[6].u.i;
  record.opt[kTransformationWord] = repeats ? 2 : 1;
  record.opt[kTurnsWord] = 1;
  return kOk;
}

// CONTOUR/ROTATE
int N_13411(Co& co, Record& record) {
  const bool around_point = choice(co, 5) == 1;
  const int no_angle = check_values(co, 2, record.xform_c, kErrAutoArgumentEmpty);
  const int no_point = around_point ? check_values(co, 6, record.xform_d) : kOk;
  if (no_angle || no_point) return no_angle ? no_angle : no_point;
  for (int axis = 0; axis < 3; ++axis) {
    if (!given(co, 2 + axis)) continue;
    double angle_rad = co.ar[2 + axis].u.d;
    SystemAxis(kAngle, angle_rad);
    record.xform_c[axis] = angle_rad / CCDEGTORAD;
  }
  if (around_point) store_values(co, 6, record.xform_d);
  if (given(co, 5)) record.opt[kTurnPointWord] = around_point ? 1 : 2;
  record.opt[kTransformationWord] = 3;
  record.opt[kTurnsWord] = 2;
  return kOk;
}

// CONTOUR/MIRROR: its word counts the normals Z, X, Y from 2.
int N_13412(Co&, Record& record) {
  std::ranges::fill(record.mirror_normal, 0);
  record.mirror_normal[record.opt[kMirrorWord] % 3] = 1;
  return kOk;
}

// CONTOUR/SCALE
int N_13413(Co& co, Record& record) {
  return take_values(co, 2, record.xform_e, kErrAutoArgumentEmpty);
}

// CONTOUR/OFFSET
int N_13414(Co& co, Record& record) {
  store_values(co, 2, {&record.xform_f, 1});
  return kOk;
}

// CONTOUR/ORDER
int N_13416(Co& co, Record& record) {
  if (!given(co, 2)) return set_status(co, 2, kErrNoSuchSwitch);
  record.kind = choice(co, 2) == 0 ? kSort : kReverse;
  return kOk;
}

// CONTOUR/AXES
int N_13418(Co& co, Record&) {
  for (int axis = 0; axis < 3; ++axis)
    if (const int error = inter_axis(kFirstAxisWord + 2 * axis, co.ar[2 + axis].arg))
      return set_status(co, 2 + axis, error);
  return kOk;
}

// The first arguments of every request name scans.
struct ScanArgument {
  ScanName Record::*field;
  int rule;
};
constexpr ScanArgument kInput = {&Record::input_name, kNewestActual},
                       kNominal = {&Record::nominal_name, kNominalName},
                       kActual = {&Record::actual_name, kNewestActual},
                       kOtherActual = {&Record::nominal_name, kNewestActual};
// A new scan's extension is the switch word of this number.
constexpr ScanArgument output(int word) { return {&Record::output_name, -word}; }
constexpr ScanArgument kFitted = {&Record::result_name, -451};

// A plot or a text has its device and its plane behind the scans; else the last scan is a new one.
enum Result { kPlot, kText, kScan };

struct Request {
  int32_t code;
  Kind kind;
  Result result;
  std::vector<ScanArgument> scans;
  int (*take_rest)(Co&, Record&) = nullptr;
  std::vector<WordChoice> words = {};
};

const std::vector<Request>& requests() {
  // clang-format off
  static const std::vector<Request> rows = {
      {op::kContourGraphic, kGraphic, kPlot, {kInput}, N_13405,
       {{3, 22, {1, 2}}, {4, 15, {4, 2, 1, 3}}}},
      {op::kContourNumOutput, kNumeric, kText, {kInput}, nullptr,
       {{3, kPrintWord, {4, 1, 2, 3}}, {4, kPrintedPointsWord, {3, 1, 2}}}},
      {op::kContourGraphicComp, kGraphicComparison, kPlot, {kNominal, kActual}, N_13407,
       {{4, 22, {1, 2}}, {5, 16, {4, 2, 1, 3}}, {6, 17, {4, 2, 1, 3}},
        {7, kEnlargementWord, {1, 2}}, {9, 19, {4, 1, 2, 3}}}},
      {op::kContourNumComp, kNumericComparison, kText, {kNominal, kActual}, nullptr,
       {{4, kPrintWord, {4, 1, 2, 3}}, {5, 14, {4, 1, 3, 2}}, {6, 30, {4, 2, 1, 3}}}},
      {op::kContourBestfit, kResultFeature, kScan, {kNominal, kActual, kFitted}, N_13409,
       {{3, 27, {3, 2, 1}}}},
      {op::kContourMove,   kTransformation, kScan, {kInput, output(457)}, N_13410},
      {op::kContourRotate, kTransformation, kScan, {kInput, output(455)}, N_13411},
      {op::kContourMirror, kMirror,         kScan, {kInput, output(452)}, N_13412,
       {{2, kMirrorWord, {2, 3, 4}}}},
      {op::kContourScale,  kScale,          kScan, {kInput, output(456)}, N_13413},
      {op::kContourOffset, kOffset,         kScan, {kInput, output(453)}, N_13414},
      {op::kContourMean,   kMean,           kScan, {kOtherActual, kActual, output(450)}},
      {op::kContourOrder,  kSort,           kScan, {kInput, output(454)}, N_13416},
      {op::kContourAxes,   kAxisExchange,   kScan, {kInput, output(458)}, N_13418}};
  // clang-format on
  return rows;
}

int fill_record(const Request& request, Co& co) {
  Record& record = state().com_mat;
  record.kind = request.kind;
  int slot = 0;
  for (const auto& [field, rule] : request.scans) {
    if (const int error = CreateFileName(rule, record.*field, co.ar[slot].arg))
      return set_status(co, slot, error);
    ++slot;
  }
  if (request.result != kScan) {
    const bool plots = request.result == kPlot;
    if (const int error = plots ? RemapContOutDev(co, slot) : choose_channel(co, slot))
      return error;
    record.opt[plots ? kGraphicWord : kNumericWord] = kEvaluate;
    if (const int error = FindProjPlane(choice(co, slot + 1)))
      return set_status(co, slot + 1, error);
  }
  take_choices(co, request.words);
  return request.take_rest ? request.take_rest(co, record) : kOk;
}

void remember_scans(const Request& request) {
  auto last = request.scans.rbegin();
  if (request.result == kScan) last_scans.Cnt_Lastout = (state().com_mat.*last++->field).view();
  last_scans.Cnt_Lastinp = (state().com_mat.*last->field).view();
}

// The movement that a best fit has found.
int store_movement() {
  const Record& reply = state().com_mat2;
  double shift[3];
  std::ranges::copy(reply.result_point, shift);
  for (double& length : shift) SystemAxis(kLength, length);
  a_part2mach(shift, false, cv()->part_alignment, CurFeat.xyz);
  CurFeat.scn[2] = reply.result_angle;
  SystemAxis(kAngle, CurFeat.scn[2]);
  CurFeat.id = kPatternRecord;
  return UpdateFeatureFile(CurFeat);
}

int run_request(const Request& request, Co& co) {
  if (const int error = fill_record(request, co)) return error;
  if (const int error = SendContMsg(request.code, co.Command, co.Option)) return error;
  const std::string drop = state().ca_drop.str();
  if (request.result != kScan)
    if (const int error = request.result == kPlot ? Plot_File(drop) : Disp_File(drop)) return error;
  const bool fits = request.kind == kResultFeature;
  if (fits)
    if (const int error = StartCurFeat(co, true, 0)) return error;
  remember_scans(request);
  return fits ? store_movement() : kOk;
}

int request_command(Co& co, int) {
  const int result =
      run_request(*std::ranges::find(requests(), co.comm_opt_num, &Request::code), co);
  PrintCo(co);
  return result;
}

}  // namespace

void register_request_commands() {
  for (const Request& request : requests())
    add_handlers(std::array{HandlerRow{request.code, request_command}});
}

}  // namespace qt7::contour
