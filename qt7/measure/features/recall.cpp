#include "qt7/measure/features/recall.h"

#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/roles/contour_analysis.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

constexpr int kPlaced = 1;

int number(const Co& co, int slot) { return given(co, slot) ? co.ar[slot].u.i : 0; }

// A feature as the hit that it was, or as a point that nothing is to be taken off.
SetPoint hit_of(const FeatureRec& feature) {
  constexpr int32_t kLineAlongHits = kTouchedAlong | kLine, kReversed = kSheetMetalFeature | kPoint;
  SetPoint hit;
  std::copy_n(feature.xyz, 3, hit.xyz);
  if (feature.id == kPoint || feature.id == kLine || feature.id == kLineAlongHits) {
    std::copy_n(feature.ijk, 3, hit.ijk);
    const int32_t address = cut_number(feature.scn[0]);
    const bool no_tip = address >= 0 && address <= 11 && address != 1;  // a file's head is there
    hit.tip_address = no_tip ? -1 : address;
    hit.table_angle = feature.scn[1];
    hit.diameter_selector = static_cast<int16_t>(cut_number(feature.scn[2]));
    return hit;
  }
  hit.tip_address = -1;
  if (feature.id & (kHasDirection | kReversed))
    for (int i = 0; i < 3; ++i)
      hit.ijk[i] = feature.id & kReversed ? -feature.ijk[i] : feature.ijk[i];
  return hit;
}

// RECALL/FEATURE
int N_36010(Co& co, int) {
  PrintCo(co);
  FeatureRec feature;
  if (const int error = set_status(co, 0, GetFeatData(co.ar[0].arg, 1, kPlaced, feature)))
    return error;
  if (const int error = WriteNSetPoint(1)) return error;
  SetPoint hit = hit_of(feature);
  if (const int error = RecallForMDP(co.comm_opt_num, hit, co.ar[0].arg)) return error;
  const bool learned_scan = IsSCANNominalActive() && learning();
  if (learned_scan)
    if (const int error = StartScanCommand(co, "FEAT")) return error;
  int result =
      AppendScanPoint("RECA/FEAT", hit, op::kScanPoint, kAppendLearned | kAppendMeasured, -1);
  if (result == kNoScanOpen) {
    result = PutPoint(hit);
    if (result == kOk) ++PointsRequested;
  } else if (result == kHitTaken) {
    result = kOk;
  }
  if (learned_scan) {
    const int ended = EndScanCommand();
    if (result == kOk) result = ended;
  }
  return result;
}

// RECALL/BUFFER and RECALL/HITPOINTS
int N_36011(Co& co, int) {
  PrintCo(co);
  const std::string_view file = co.ar[0].arg;
  const int first = co.ar[1].u.i, count = number(co, 2);
  if (co.comm_opt_num != op::kRecallHitpoints) return ReadSetPoint(file, first, count, true);
  return ArrayFromSetPoint(file, first, count, co, number(co, 3), number(co, 4), number(co, 5));
}

// The part of a scan program that is recalled.
struct Section {
  std::string label;  // where it begins; empty: at the first point
  int first = 1;
  int count = 0;  // 0: to the next label, or without a label to the end
};

class ScanReader {
 public:
  // for_fit: the current tip's radius will be taken off the hits.
  ScanReader(const Section& section, bool for_fit)
      : section_(section), for_fit_(for_fit), begun_(section.label.empty()) {}

  int read(const std::string& path) {
    TextReader text;
    if (text.open(path)) return kErrFileMissing;
    std::string line;
    while (!complete_ && text.next(line)) {
      Co co;
      const int parsed = pass1(line, kPassParse, co);
      if (parsed == kErrAwaitsMoreLines) continue;
      if (parsed) return parsed;
      if (const int error = CheckArguments(co, 0); error && error != kErrNoFeature) return error;
      if (const int error = take(co)) return error;
    }
    if (text.error()) return text.error();
    return hits.empty() ? kErrBeyondLastHit : kOk;
  }

  std::vector<SetPoint> hits;

 private:
  int take(const Co& co) {
    switch (co.comm_opt_num) {
      case op::kScanPoint:
        return take_point(co, 1, co.ar[0].u.i == 1 ? 0 : contact_diameter_);
      case op::kMeasure:
        return take_point(co, 0, contact_diameter_);
      case op::kScanSetup:
        cv()->inch = co.ar[0].u.i;
        return co.ar[0].ArgError;
      case op::kUnitsMm:
      case op::kUnitsInch:
        cv()->inch = co.comm_opt_num == op::kUnitsInch;
        return kOk;
      case op::kScanDiameter:
        return GetNewUnits(co, 0, kLength, {&contact_diameter_, 1});
      case op::kScanInterrupt:
      case op::kDone:
        return kOk;
      default:
        if (!co.Label.empty()) take_label(co.Label);
        return kOk;
    }
  }

  void take_label(std::string_view label) {
    if (section_.label.empty()) return;
    if (begun_ && section_.count == 0) complete_ = true;
    if (label == section_.label) begun_ = true;
  }

  int take_point(const Co& co, int slot, double contact_diameter) {
    if (!begun_ || ++passed_ < section_.first) return kOk;
    SetPoint hit;
    Vec3 direction;
    if (const int error = GetNewUnits(co, slot, kLength, hit.xyz);
        error && error != kErrArgumentEmpty)
      return error;
    if (GetNewUnits(co, slot + 3, kNoUnit, direction.v) == kOk) (void)normalise(direction);
    a_part2mach(hit.xyz, true, cv()->part_alignment, hit.xyz);
    a_part2mach(direction.v, false, cv()->part_alignment, hit.ijk);
    hit.table_angle = cv()->table_angle;
    hit.tip_address = contact_diameter == 0 ? -1 : 1;
    if (for_fit_ && hit.tip_address == 1)
      centre_of_our_ball(hit.xyz, hit.ijk, contact_diameter).copy_to(hit.xyz);
    hits.push_back(hit);
    complete_ = static_cast<int>(hits.size()) == section_.count;
    return kOk;
  }

  const Section section_;
  const bool for_fit_;
  bool begun_, complete_ = false;
  int passed_ = 0;
  double contact_diameter_ = cv()->tip.data.prbdia;
};

// Hits in a file of saved hits, for as long as the object lives.
class ScratchHitFile {
 public:
  ScratchHitFile() : name_("CONT" + std::to_string(getpid() % 10000000)) {}
  ~ScratchHitFile() { (void)remove_file(path_); }
  ScratchHitFile(const ScratchHitFile&) = delete;
  ScratchHitFile& operator=(const ScratchHitFile&) = delete;

  int write(const std::vector<SetPoint>& hits) {
    if (const int error = f_MakeName(name_, kSetPointFile, path_)) return error;
    SafeFile file;
    if (const int error = file.open(path_)) return error;
    FileHead head;
    f_SetFileHead(kSetPointFile, head);
    if (file.write(&head, sizeof head) || file.write(hits.data(), hits.size() * sizeof hits[0]))
      return kErrWrite;
    return file.commit(false);
  }
  const std::string& name() const { return name_; }

 private:
  std::string name_, path_;
};

// Scan programs bring their own unit, and are parsed like the lines of the running one.
class KeepInterpreterState {
 public:
  ~KeepInterpreterState() {
    cv()->inch = inch_;
    COMM_ID = command_;
  }

 private:
  const int32_t inch_ = cv()->inch;
  const int command_ = COMM_ID;
};

int read_scan(const std::string& path, const Section& section, bool for_fit, ScratchHitFile& file) {
  const KeepInterpreterState keep;
  ScanReader reader(section, for_fit);
  const int error = reader.read(path);
  return error ? error : file.write(reader.hits);
}

// RECALL/CONTOUR and RECALL/SCANPOINTS
int N_36009(Co& co, int) {
  PrintCo(co);
  const bool features = co.comm_opt_num == op::kRecallScanpoints;
  std::string name, path;
  if (const int found = ExpandScanName(kNewestActual, co.ar[0].arg, name, path); found < 0)
    return set_status(co, 0, found);
  if (features && number(co, 6) == 1)
    if (const int error = the_contour_analysis().RunContourAnalysis(name))
      return set_status(co, 6, error);

  Section section;
  if (given(co, 1)) section.label = co.ar[1].arg;
  section.first = std::max(number(co, 2), 1);
  section.count = number(co, 3);
  ScratchHitFile file;
  if (const int error = read_scan(path, section, !features, file))
    return error == kErrFileMissing ? set_status(co, 0, error) : error;
  if (!features) return ReadSetPoint(file.name(), 1, 0, false);
  return ArrayFromSetPoint(file.name(), 1, 0, co, number(co, 4), number(co, 5), false);
}

}  // namespace

void register_recall_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kRecallContour, N_36009},
                                         {op::kRecallScanpoints, N_36009},
                                         {op::kRecallFeature, N_36010},
                                         {op::kRecallBuffer, N_36011},
                                         {op::kRecallHitpoints, N_36011}};
  add_handlers(kRows);
}

}  // namespace qt7
