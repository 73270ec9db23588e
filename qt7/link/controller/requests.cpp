// The queue of requests to the machine controller, alike for every kind of controller.
#include <algorithm>
#include <deque>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/machine_controller.h"
#include "qt7/link/rack/rack_moves.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {

int valerror = 0;
int InValtalk = 0;
LinkState link_state;

namespace {

constexpr std::size_t kMostWaiting = 100;

std::deque<ControllerCode> waiting;
int immediate = 0;  // the request that is served inside another one

bool is_immediate(int code) {
  return code == CCDOPURGE || code == CCDOPAUSE || code == CCDOCONTINUE || code == CCDCC_ENABLEHIT;
}

int serve(ControllerCode code) {
  InValtalk = code;
  valerror = 0;
  valerror = controller().FpxValTalk(code);
  InValtalk = 0;
  return valerror;
}

int serve_waiting() {
  while (!waiting.empty()) {
    const ControllerCode code = waiting.front();
    waiting.pop_front();
    if (serve(code)) waiting.clear();
  }
  return valerror;
}

}  // namespace

int fpxvaltalk(ControllerCode code) {
  if (is_immediate(code)) {
    if (immediate) {
      const std::string current = DbgVTALK(InValtalk);
      lprintf(0, "ERROR: double entry into fpxvaltalk(%s): Current InValtalk = (%s)\n",
              DbgVTALK(code), current.c_str());
      return kErrFatal;
    }
    immediate = code;
    const int interrupted = InValtalk;
    serve(code);
    InValtalk = interrupted;
    immediate = 0;
    return InValtalk ? valerror : serve_waiting();
  }
  if (waiting.size() >= kMostWaiting) return kErrFatal;
  waiting.push_back(code);
  return InValtalk ? 0 : serve_waiting();
}

void tell_controller(ControllerCode code) {
  if (const int error = fpxvaltalk(code))
    lprintf(0, "The controller's answer to %s was %d\n", DbgVTALK(code), error);
}

const char* DbgVTALK(int code) {
  static constexpr const char* kNames[] = {nullptr,
                                           "CCONCOUNTERS",
                                           "CCOFFCOUNTERS",
                                           "CCVALAUTO",
                                           "CCVALMANUAL",
                                           "CCRAWMOVE",
                                           "CCMACHMOVE",
                                           "CCRELMOVE",
                                           "CCCIRCMOVE",
                                           "CCREADCOUNTER",
                                           "CCSTARTSCAN",
                                           "CCUPDATEPROBE",
                                           "CCRDCNTRDELAY",
                                           "CCMANWRIST",
                                           "CCMOVEWRIST",
                                           "CCSERVOECHO",
                                           "CCINIT",
                                           "CCUNINIT",
                                           "CCONMEAS",
                                           "CCOFFMEAS",
                                           "CCSTARTSCANLPLINE",
                                           "CCVALWAIT",
                                           "CCTABLEWRITE",
                                           "CCMEASMOVE",
                                           "CCCHANGEPROBE",
                                           "CC_U9",
                                           "CCINREAD",
                                           "CCOUTREAD",
                                           "CCOUTWRITE",
                                           "CCKILLNOW",
                                           "CCALLMOVE",
                                           "CCMOVEDEFAULT",
                                           "CCTOOLMOVE",
                                           "CCGO_ESTOP",
                                           "CCNO_ESTOP",
                                           "CCENABLEDONE",
                                           "CCDISABLEDONE",
                                           "CCTTPUPDATE",
                                           "CCHRDUPDATE",
                                           "CCOFFPRINT",
                                           "CCONPRINT",
                                           "41",
                                           "42",
                                           "CCSERVOMODE",
                                           "CCSAVESTARTWRIST",
                                           "CCSAVEENDWRIST",
                                           "CCINITDEFAULTS",
                                           "CCDOPURGE",
                                           "CCMESSCLEAR",
                                           "CCGETNEWCOUNTER",
                                           "CCDOPAUSE",
                                           "CCDOCONTINUE",
                                           "CCDCC_ENABLE",
                                           "CCDCC_DISABLE",
                                           "CCSENDIDLE",
                                           "CCSENDACTIVE",
                                           "CCDCC_ENABLEHIT",
                                           "CCRESETPB",
                                           "CCFREEMOVE",
                                           "CCFIRSTPREHIT",
                                           "CCMEASMOVECIRC",
                                           "CCENABLEFLY",
                                           "CCDISABLEFLY"};
  static std::string text;
  if (code == 0) return "NOTHING ACTIVE";
  if (code == CCCheckPoints) return "CCCheckPoints";
  if (code > 0 && code < static_cast<int>(std::size(kNames)))
    text = format_text("%-16s %2d", kNames[code], code);
  else
    text = format_text("UNKNOWN %d ?", code);
  return text.c_str();
}

int CheckPoints(int hits, int seconds) {
  lprintf(trace::kVmodule, "Enter CheckPoints: %d points requested\n", hits);
  SetInValtalk(CCCheckPoints, true);
  const int result = controller().CheckPoints(hits, seconds);
  SetInValtalk(CCCheckPoints, false);
  if (InValtalk || waiting.empty()) return result;
  if (result == 0) return serve_waiting();  // what screens have asked for meanwhile
  waiting.clear();
  return result;
}

int GetNewCounter(double out[9]) {
  if (InValtalk) return GetCounters(out);
  InValtalk = CCGETNEWCOUNTER;
  const int result = controller().GetNewCounter(out);
  InValtalk = 0;
  return result;
}

int look_at_counter(double out[9]) {
  watch_link();
  // The error's text waits among the events.
  if (int jump_error = 0; GetJumpError(jump_error) == 0 && jump_error) return GetCounters(out);
  const LeaveLinkErrors for_later;
  return GetNewCounter(out);
}

int GetCounters(double out[9]) {
  const StatusSegment& status = *cv();
  a_mach2part(status.counter_xyz, true, status.part_alignment, out);
  if (status.inch)
    for (int i = 0; i < 3; ++i) out[i] /= kMmPerInch;
  a_mach2part(status.counter_ijk, false, status.part_alignment, out + 3);
  out[6] = status.counter_a;
  out[7] = status.counter_b;
  out[8] = status.counter_table;
  if (!without_controller()) the_cad_model().FlyingProbe(out, false, false);
  return kNewPosition;
}

int CanDoDCC(char ability) { return controller().CanDoDCC(ability); }
int GetMachineInfo(char ability) { return controller().GetMachineInfo(ability); }
bool IsTTP() { return controller().IsTTP(); }
bool FlyCapable() { return controller().FlyCapable(); }
int servo_kind() { return controller().servo_kind(); }
double GETservovalue(int index) { return controller().GETservovalue(index); }
void SETservovalue(int index, double value) { controller().SETservovalue(index, value); }
int GETservotypemodel(int& type, int& model) { return controller().GETservotypemodel(type, model); }
void SETservotypemodel(int type, int model) { controller().SETservotypemodel(type, model); }

int CheckCtllinkError() {
  if (!link_state.leaves_errors) return controller().CheckCtllinkError();
  watch_link();  // who waits must see that nobody answers any more
  return 0;
}

LeaveLinkErrors::LeaveLinkErrors() : outer_(std::exchange(link_state.leaves_errors, true)) {}
LeaveLinkErrors::~LeaveLinkErrors() { link_state.leaves_errors = outer_; }

void correctmachine(const double in[3], double out[3]) {
  (Vec3(in) - offset_in_force(cv()->tip.data.xyz)).copy_to(out);
}

void uncorrectmachine(const double in[3], double out[3]) {
  (Vec3(in) + offset_in_force(cv()->tip.data.xyz)).copy_to(out);
}

void PositionToContact(int milliseconds) { link_state.contact_pause_ms = milliseconds; }

void NeedMoveCenter(bool needed) { link_state.center_needed = needed; }

void reset_controller_link() {
  vtalk = {};
  link_state = {};
  reset_link_watch();
  LPScanLineData = {};
  ServoEcho = "";
  CircLongDriver = PromptForMDP = valerror = InValtalk = immediate = 0;
  waiting.clear();
}

}  // namespace qt7
