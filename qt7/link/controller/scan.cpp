#include "qt7/link/controller/scan.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>
#include <string>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/processes/doorbell.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/command_line.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/motion.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/jog_buttons.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/scan_recorder.h"

namespace qt7 {
namespace {

enum AppendTo { kLearnedScan = 0x10, kMeasuredScan = 0x40 };
enum AppendAnswer { kNobodyTakesIt = 1, kNextPlease = 2 };
constexpr int kScanningProbe = 2;
constexpr int kSimulatedHits = 11;

class BusyCursor {
 public:
  BusyCursor() { the_operator().BusyCursor(true); }
  ~BusyCursor() { the_operator().BusyCursor(false); }
  BusyCursor(const BusyCursor&) = delete;
  BusyCursor& operator=(const BusyCursor&) = delete;
};

int simulate_hit(int number) {
  SetPoint hit;
  hit.xyz[0] = number;
  hit.ijk[1] = 1;
  return PutPoint(hit);
}

int append(const SetPoint& hit, int targets) {
  return the_scan_recorder().AppendMeasuredPoint(hit, op::kMeasure, targets);
}

int adjusted(SetPoint& hit) {
  double place[6];
  std::copy_n(hit.xyz, 3, place);
  std::copy_n(hit.ijk, 3, place + 3);
  const int error = the_measuring().AdjustMEASUREMDP(place);
  std::copy_n(place + 3, 3, hit.ijk);
  return error;
}

// Until the scan is done and all its hits are taken, or its program refuses one.
int collect(int targets, bool by_hand, std::optional<SetPoint>& last) {
  bool done = false;
  Doorbell bell(kMeasuringProgram);
  for (int turn = 1;; ++turn) {
    if (without_controller()) {
      if (turn > kSimulatedHits) return 0;
      if (const int error = simulate_hit(turn)) return error;
    }
    if (!done) {
      const int action = wait_for_hits(0, 0);
      done = action == kScanEnded;
      if (action && !done) return action;
    }
    SetPoint hit;
    const int unread = GetPoint(hit);
    if (unread == kErrNothingThere) {
      if (done) return 0;
      bell.wait(kLookForRequests);
      continue;
    }
    if (unread < 0) return unread;
    if (by_hand)
      if (const int error = adjusted(hit)) return error;
    last = hit;
    const int answer = append(hit, targets);
    if (answer == kNobodyTakesIt) return kErrNoScanOpen;
    if (answer != kNextPlease) return answer;
  }
}

int keep_first(int error, int later) { return error ? error : later; }

// The link process reads the spacing when scanning starts.
int write_spacing(const char* path) {
  FILE* file = open_scratch(path, "w+");
  if (!file) return kErrCreate;
  const bool written = fwrite(vtalk.scandelta, sizeof vtalk.scandelta, 1, file) == 1;
  return fclose(file) == 0 && written ? 0 : kErrWrite;
}

int scan_by_hand() {
  ResetPB();
  cv()->jog_box_event = 0;
  std::optional<SetPoint> last;
  int error = DoJogButtons(kPrintsOn | kDoneOn | kScanStart);
  if (!error) error = collect(kLearnedScan | kMeasuredScan, true, last);
  const BusyCursor busy;
  error = keep_first(error, DoJogButtons(kPrintsOff | kDoneOff | kScanStop));
  constexpr int kScanningCounterBoard = 5;
  int type = 0, model = 0;
  if (error || GETservotypemodel(type, model) != kScanningCounterBoard) return error;
  if (const int failed = wait_for(0, kAnswerReady)) return failed;
  return ScanGetPointsFromFile("/u/tmp/MXScanPts");
}

// Positions as the machine must be told them.
struct Places {
  int error = 0;
  std::string operator()(const double point[3]) {
    Vec3 target;
    error = keep_first(error, good_move(to_machine(point), target));
    return number_list(target.v);
  }
};

std::string turned(const double direction[3]) {
  return number_list(direction_to_machine(direction).v);
}

int start_line_scan() {
  const LineScan& scan = LPScanLineData;
  Places at;
  const auto place = [&at](const ScanPlace& p, const char* between) {
    return at(p.point) + between + turned(p.direction);
  };
  std::string lines[5 + kSpeedChanges];
  int count = 0;
  lines[count++] = "SCAPAR " + number_list({scan.third_length, scan.speed, scan.first_length}) +
                   (cv()->tip.data.probetype == kScanningProbe ? ",SCA" : ",STE");
  lines[count++] = "SCADAT PLA," + at(scan.plane_point) + ',' + turned(scan.plane_normal) + ",0";
  lines[count++] = "SCASTA " + place(scan.start, ",0.0,");
  lines[count++] = "SCADIR " + place(scan.towards, ",0.0,");
  for (int i = 0; i < std::clamp(scan.speed_changes, 0, kSpeedChanges); ++i) {
    const LineScan::SpeedChange& change = scan.change[i];
    lines[count++] =
        (change.at_plane ? "SCAINT PLA, " : "SCAINT PNT, ") + place(change.place, ",") + ',' +
        (change.at_plane ? "0.0" : number_list({change.length})) + ',' +
        std::to_string(change.mode) + ',' + number_list({change.first_value, change.second_value});
  }
  lines[count++] = (scan.end_is_plane ? "SCASTO PLA, " : "SCASTO PNT, ") + place(scan.end, ",") +
                   ',' + (scan.end_is_plane ? "0.0" : number_list({scan.stop_length})) + ',' +
                   std::to_string(scan.stop_mode);
  if (at.error) return at.error;
  for (int i = 0; i < count; ++i)
    if (const int error = send_line(kSetting, lines[i])) return error;
  if (const int error = movwait()) return error;
  link_state.stopped_short = true;  // where the scan ends only the controller knows
  return send_line(kScan, "SCAN");
}

int leave_surface(const SetPoint& last) {
  if (const int error = valauto()) return error;
  SetPoint away = last;
  for (int i = 0; i < 3; ++i) {
    away.xyz[i] -= (vtalk.prbdia / 2 + vtalk.retract) * last.ijk[i];
    vtalk.xyz[i] = away.xyz[i];
    vtalk.ijk[i] = last.ijk[i];
  }
  const int targets = learning() ? kLearnedScan : kMeasuredScan;
  const int answer = the_scan_recorder().AppendMeasuredPoint(away, op::kMoveProbe, targets);
  if (answer < 0) return answer;
  return protocol().move_to(to_machine(vtalk.xyz));
}

}  // namespace

int ScanGetPointsFromFile(std::string_view path) {
  FILE* file = TKfopen("ScanGetPointsFromFile", std::string(path).c_str(), "r");
  if (!file) return kErrFileMissing;
  int result = kNextPlease;
  SetPoint hit;
  while (result == kNextPlease && fread(&hit, sizeof hit, 1, file) == 1)
    result = append(hit, kLearnedScan | kMeasuredScan);
  TKfclose("ScanGetPointsFromFile", file);
  return result == kNextPlease ? 0 : result == kNobodyTakesIt ? kErrNoScanOpen : result;
}

int DoScanManual() {
  constexpr const char* kSpacing = "/u/tmp/SCANRATEFILE";
  lprintf(trace::kVmodule, "%s: DELTAxyz = %lf %lf %lf\n", "DoScanManual", vtalk.scandelta[0],
          vtalk.scandelta[1], vtalk.scandelta[2]);
  if (const int error = write_spacing(kSpacing)) return error;
  const int32_t rate = vtalk.rep_rate, reported = cv()->report_rate;
  if (vtalk.scanrate > 0) vtalk.rep_rate = 100 / vtalk.scanrate;
  int error = fplcounters(true);
  if (!error) error = scan_by_hand();
  vtalk.rep_rate = rate;
  error = keep_first(error, fplcounters(reported != 0));
  return keep_first(error, remove_file(kSpacing));
}

int DoScanLPLine() {
  ResetPB();
  cv()->jog_box_event = 0;
  if (const int error = valauto()) return error;
  if (const int error = start_line_scan()) return error;
  std::optional<SetPoint> last;
  const int targets = learning() ? kLearnedScan : kMeasuredScan;
  const int error = collect(targets, false, last);
  if (without_controller()) ResetPB();
  const BusyCursor busy;
  if (error) {
    tell_controller(CCDOPURGE);  // else the controller would go on along the part
    return error;
  }
  const bool rests_on_part = cv()->tip.data.probetype == kScanningProbe && last;
  return rests_on_part ? leave_surface(*last) : 0;
}

}  // namespace qt7
