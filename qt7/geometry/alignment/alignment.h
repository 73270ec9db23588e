// The part alignment: built from features, turned, and kept by name; and the standard features,
// which show it to part programs.
#pragma once
#include <set>
#include <string>
#include <string_view>

#include "qt7/foundation/files/record_file.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {

enum AlignmentFileKind : int {
  kHeadAlignmentFile = 1,  // record "Merge_1" of "MergeAlign"
  kPartAlignmentFile = 3,
  kTableAlignmentFile = 5  // record "Table_1" of "TableComp"
};

// A record of an alignment file.
struct NamedAlignment {
  NamedRecord head = {};
  int32_t unused = 0;
  AlignRec alignment;
};
static_assert(sizeof(NamedAlignment) == 144 && offsetof(NamedAlignment, alignment) == 40);

// Where the current part alignment comes from.
struct AlignmentSource {
  NamedRecord record = {};  // an empty name: it was built or changed since it was last stored
  FixedText<16> file_name;
  int32_t axis_map[3] = {1, 2, 3};  // by position in the axis text: 1 X, 2 Y, 3 Z; -: reversed
  FixedText<32> axes = {"XYZ"};
  bool recalled = false;                 // it stands on the machine, not on the part
  bool measured = false;                 // each run makes it anew from what it measures
  std::set<std::string> saved_measured;  // such alignments: file and name
};
extern AlignmentSource AlignInfo;
extern NamedRecord TableInfo, MergeInfo;  // of the table and head alignments last read or written

void align_init();            // no alignment of any kind, but that of the head is read again
void leave_part_alignment();  // for the machine's own coordinates, as at a program's start

void StdAlignInit();      // standard features 0 to 6 show the machine's own frame
void BuildStdAlign();     // they show the part alignment; for after every change of it
void StdPartAlignInit();  // 7 to 9: the part alignment wasn't made of features

// The line, projected into the plane, gives the first axis of the text; the plane's normal the
// third. The line's position moves into the plane. On an error nothing has changed: -130, -158 and
// -159 for the text, -289 for a line at right angles to the plane.
[[nodiscard]] int align_part(const FeatureRec& plane, FeatureRec& line, const FeatureRec& origin,
                             std::string_view axes);
// About the part axis that is nearest to the feature's direction, whichever way it points.
void align_rotate(double degrees, const FeatureRec& feature);

// A record that was read is active. For a damaged one the answer is kErrRead, and a message names
// the file. question: number of the question that the operator is asked before a record is
// overwritten, 0 for none.
[[nodiscard]] int align_read(std::string_view file, std::string_view name, int kind,
                             AlignRec& alignment);
[[nodiscard]] int align_write(std::string_view file, std::string_view name, int question, int kind,
                              const AlignRec& alignment);

}  // namespace qt7
