#include "qt7/geometry/alignment/alignment.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/geometry/alignment/axis_order.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/peers.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/record_dumps.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {

AlignmentSource AlignInfo;
NamedRecord TableInfo, MergeInfo;

namespace {

enum StandardFeature { kXyPlane, kYzPlane, kZxPlane, kXAxis, kYAxis, kZAxis, kOrigin, kPartPlane };
constexpr int kFrameFeatures = kOrigin + 1;

struct FrameFeature {
  int32_t kind;
  int axis;  // of its direction; -1: none
};
constexpr FrameFeature kFrame[kFrameFeatures] = {{kPlane, 2}, {kPlane, 0}, {kPlane, 1}, {kLine, 0},
                                                 {kLine, 1},  {kLine, 2},  {kPoint, -1}};

constexpr int kDamagedText = 1564;

// With a damaged record the machine would move anywhere. Older ones may hold a normal that was
// typed with two decimals.
bool is_sound(const AlignRec& alignment) {
  constexpr double kOffLength = 0.01, kOffRightAngle = 0.005;
  Vec3 axes[3];
  for (int i = 0; i < 3; ++i) {
    if (!std::isfinite(alignment.origin[i])) return false;
    for (int row = 0; row < 3; ++row) axes[i][row] = alignment.matrix[row][i];
    if (!(std::fabs(dot(axes[i], axes[i]) - 1) < kOffLength)) return false;
    for (int j = 0; j < i; ++j)
      if (!(std::fabs(dot(axes[i], axes[j])) < kOffRightAngle)) return false;
  }
  return true;
}

int refuse_damaged(std::string_view file, std::string_view name, int kind) {
  std::string path;
  if (const int bad = f_MakeName(file, kind, path)) return bad;
  set_explanation(kErrRead,
                  GetTextPtr(kText20, kDamagedText) + " " + std::string(name) + ", " + path);
  return kErrRead;
}

AlignRec no_alignment() {
  AlignRec none;
  for (int i = 0; i < 3; ++i) none.matrix[i][i] = 1;
  return none;
}

NamedRecord no_record() {
  NamedRecord none = {};
  none.time = time_now();
  return none;
}

void show_in_reserved_variables() {
  bind_reserved_text(kRsvAlign, 0, [] { return AlignInfo.record.name.str(); });
  bind_reserved_text(kRsvAlign, 1, [] { return AlignInfo.file_name.str(); });
  bind_reserved_time(kRsvAlign, 2, &AlignInfo.record.time);
  bind_reserved_text(kRsvAlign, 3, [] { return AlignInfo.axes.str(); });
  bind_reserved_text(kRsvTable, 0, [] { return TableInfo.name.str(); });
}

void set_compensated() {
  for (const int i : {kOrigin, kXAxis, kYAxis, kZAxis}) SetProbeCompInfo(StandList[i], 0, 0, 1, 0);
}

// The work plane is a copy. Where it is one of the part's own planes it has to turn with the part.
class FollowingWorkPlane {
 public:
  FollowingWorkPlane() {
    for (const int i : {kXyPlane, kYzPlane, kZxPlane})
      if (!StandList[i].name.empty() && StandList[i].name == Misc.refpl.name) {
        plane_ = &StandList[i];
        sign_ = dot(Vec3(plane_->ijk), Vec3(Misc.refpl.ijk)) < 0 ? -1 : 1;
      }
  }
  ~FollowingWorkPlane() {
    if (!plane_) return;
    Misc.refpl = *plane_;
    (sign_ * Vec3(plane_->ijk)).copy_to(Misc.refpl.ijk);
    Misc.refpl.scn[0] *= sign_;
    Misc.refpl.scn[1] *= sign_;
  }
  FollowingWorkPlane(const FollowingWorkPlane&) = delete;

 private:
  const FeatureRec* plane_ = nullptr;
  double sign_ = 1;
};

// The CAD view keeps its alignments beside those of the part, under names that begin with c.
bool of_part(int kind, std::string_view name) {
  return kind == kPartAlignmentFile && !name.starts_with('c');
}

void remember_source(int kind, std::string_view name, const NamedRecord& record) {
  if (of_part(kind, name)) AlignInfo.record = record;
  if (kind == kTableAlignmentFile) TableInfo = record;
  if (kind == kHeadAlignmentFile) MergeInfo = record;
}

}  // namespace

void align_init() {
  lprintf(trace::kAlign, "<< align_init\n");
  cv()->part_alignment = cv()->table_alignment = cv()->head_alignment = no_alignment();
  AlignInfo = {};
  AlignInfo.record = TableInfo = MergeInfo = no_record();
  show_in_reserved_variables();
  the_peers().MergeAlign(false);
  lprintf(trace::kAlign, ">> align_init\n");
}

void leave_part_alignment() {
  cv()->part_alignment = no_alignment();
  StdAlignInit();
  StdPartAlignInit();
  AlignInfo.record = no_record();
  AlignInfo.file_name = "";
  AlignInfo.recalled = false;
  Misc.level = StandList[0].name;
}

void StdAlignInit() {
  lprintf(trace::kAlign, "<< StdAlignInit\n");
  const FollowingWorkPlane work_plane;
  for (int i = 0; i < kFrameFeatures; ++i) {
    FeatureRec& feature = StandList[i] = {};
    BuildFeature(rsv[i], feature);
    feature.time = time_now();
    feature.id = kFrame[i].kind;
    if (kFrame[i].axis >= 0) feature.ijk[kFrame[i].axis] = 1;
  }
  set_compensated();
  lprintf(trace::kAlign, ">> StdAlignInit\n");
}

void BuildStdAlign() {
  lprintf(trace::kAlign, "<< BuildStdAlign\n");
  const FollowingWorkPlane work_plane;
  const AlignRec& part = cv()->part_alignment;
  const int32_t now = time_now();
  for (int i = 0; i < kFrameFeatures; ++i) {
    FeatureRec& feature = StandList[i];
    feature.time = now;
    std::copy_n(part.origin, 3, feature.xyz);
    if (kFrame[i].axis >= 0)
      for (int row = 0; row < 3; ++row) feature.ijk[row] = part.matrix[row][kFrame[i].axis];
    if (kFrame[i].kind == kPlane) feature.scn[0] = feature.scn[1] = dot(feature.xyz, feature.ijk);
  }
  set_compensated();
  dbgprintf(trace::kAlign, kDumpFeature, ">> BuildStdAlign - XYPL", &StandList[kXyPlane]);
}

void StdPartAlignInit() {
  for (int i = 0; i < 3; ++i) StandList[kPartPlane + i] = StandList[3 * i];
  const AlignmentSource standard;
  std::copy_n(standard.axis_map, 3, AlignInfo.axis_map);
  AlignInfo.axes = standard.axes;
  AlignInfo.measured = false;
}

int align_part(const FeatureRec& plane, FeatureRec& line, const FeatureRec& origin,
               std::string_view axes) {
  lprintf(trace::kAlign, "<< align_part\n");
  std::array<int, 3> place, sign;
  int result = FindXYZ(axes, place, sign);
  Vec3 on_line = line.xyz, directions[3] = {line.ijk, {}, plane.ijk};
  normalise(directions[2]);  // it may have been set by hand
  if (result == kOk)
    result = proj_lineplane(on_line.v, directions[0].v, directions[2].v, plane.scn[1]);
  if (result == kOk) {
    directions[1] = cross(directions[2], directions[0]);
    AlignRec& part = cv()->part_alignment;
    for (int axis = 0; axis < 3; ++axis) {
      const int from = place[axis];
      for (int row = 0; row < 3; ++row) part.matrix[row][axis] = sign[from] * directions[from][row];
      AlignInfo.axis_map[from] = (axis + 1) * sign[from];
    }
    std::copy_n(origin.xyz, 3, part.origin);
    part.state = 1;
    AlignInfo.axes = axes;
    on_line.copy_to(line.xyz);
  }
  lprintf(trace::kAlign, ">> align_part: RetVal = %d\n", result);
  return result;
}

void align_rotate(double degrees, const FeatureRec& feature) {
  lprintf(trace::kAlign, "<< align_rotate\n");
  AlignRec& part = cv()->part_alignment;
  Vec3 direction;
  a_mach2part(feature.ijk, false, part, direction.v);
  double rotation[3][3];
  m_getrotmat(degrees, largest_component(direction), rotation);
  if (part.state != 1) part = no_alignment();
  m_matmult(part.matrix, rotation, part.matrix);
  part.state = 1;
  lprintf(trace::kAlign, ">> align_rotate\n");
}

int align_read(std::string_view file, std::string_view name, int kind, AlignRec& alignment) {
  lprintf(trace::kAlign, "<< align_read\n");
  FileHead head;
  NamedAlignment found;
  int index = f_ReadRecName(file, name, kind, head, &found);
  if (index >= 0 && !is_sound(found.alignment)) index = refuse_damaged(file, name, kind);
  if (index >= 0) {
    alignment = found.alignment;
    alignment.state = 1;
    remember_source(kind, name, found.head);
    if (of_part(kind, name) && !file.starts_with('/')) AlignInfo.file_name = file;
  }
  lprintf(trace::kAlign, ">> align_read: RetVal = %d\n", std::min(index, 0));
  return std::min(index, 0);
}

int align_write(std::string_view file, std::string_view name, int question, int kind,
                const AlignRec& alignment) {
  lprintf(trace::kAlign, "<< align_write\n");
  FileHead head;
  NamedAlignment record;
  const int found = f_ReadRecName(file, name, kind, head, &record);
  int result = kOk;
  if (found >= 0) {
    if (question > 0 && the_operator().DoFileConfirm(question, name, file) != 0)
      result = kErrRefused;
    record.head.time = time_now();
  } else if (found < kErrNoRecord || found > kErrFileMissing) {
    result = kErrBadRequest;
  }
  record.alignment = alignment;
  if (result == kOk) result = f_WriteRec(file, kind, head, &record);
  if (result == kOk) {
    remember_source(kind, name, record.head);
    if (of_part(kind, name)) AlignInfo.file_name = file;
  }
  lprintf(trace::kAlign, ">> align_write: RetVal = %d\n", result);
  return result;
}

}  // namespace qt7
