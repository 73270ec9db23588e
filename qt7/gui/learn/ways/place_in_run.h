// Where a run stands behind a learned command: where the machine's scales were when it had run, and
// where the machine retracts from a touch by hand. The operator may have the probe elsewhere.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

struct MbNode;

// On the machine's scales, since another tip may have been chosen there.
struct PlaceInRun {
  std::optional<Vec3> scales;  // the probe's; none: nobody knows
  FeatureRec feature;          // beside which it stands; only its name when it hasn't run, and no
                               // name when it may have been thrown away
  std::vector<SetPoint> hits;  // with its hits; none: it has gone away from there. Without scales
                               // each operator touches by hand, and ends elsewhere
  int64_t when = 0;  // the operator had the probe there, as way_by_hand counts; -1: unknown
  bool only_planned = false;  // the machine hasn't measured it yet
  bool is_inserted = false;   // it came here by lines that others follow
  uint8_t turned = 0;  // option_bit::kTurns...: the program has said how head and table stand

  bool has_not_run() const { return !scales && hits.empty() && !feature.name.empty(); }
};

// Of a node in the command buffer; null: in front of the buffer.
const PlaceInRun& place_behind(const MbNode* node);

// Behind each learned command, once it is in the buffer. has_run: on the machine, which stood
// there.
void note_place_in_run(const pcd& p, bool has_run, const Vec3& before, bool table_turned);
void note_place_in_run(const Vec3& scales);  // of a move
// The machine has measured the open feature from there. If that is thrown away, a run stands where
// it was to begin, and has a boss in its way to where the machine has ended.
void note_measured_from_here();
void note_touch_in_run(const SetPoint& hit);
void note_retract(double distance);  // from the last hit of the feature
void keep_place_in_run();            // the buffer is written, and will be empty
void forget_place_in_run();
// It has just been measured: lines may be inserted behind it.
void note_feature_of_run(bool by_hand);
// A stored program has run, or one that was called, and learning may go on behind it.
void note_end_of_run(bool of_call);
// The program's end was edited: behind this feature, or "" behind something else.
void program_ends_behind(const std::string& feature);
void program_ends_at(const Vec3& ball);  // behind a move, perhaps without a run
// An insertion is learned elsewhere in the program. Afterwards learning goes on behind its end.
// next_move: the line by which the machine goes on behind the insertion. ends_here: the program's
// end got the operator's way out.
void put_place_in_run_aside(const std::string& next_move, bool ends_here);
void take_place_in_run_back(bool was_inserted = true);
std::string next_move_behind_insertion();  // "": there is none, or nothing is inserted
bool rest_ends_beside_feature();

Vec3 scales_now();
Vec3 ball_now();
void read_scales();  // behind a move, a run or a fault: the counter may show a place on the way
// Also the line of a macro.
bool measures_by_itself(const pcd& p);
// That may begin with a move, as the rack's own program does.
bool calls_program(const pcd& p);
// Whether the command turns wrist or table, and leaves the probe on the scales where it is.
bool turns_in_place(const pcd& p);

}  // namespace qt7
