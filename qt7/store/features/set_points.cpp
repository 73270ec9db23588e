#include "qt7/store/features/set_points.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>
#include <utility>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/scan_recorder.h"

namespace qt7 {

int PointsInFile = 0;
int PointsRequested = 0;

namespace {

constexpr const char* kOwner = "set_points";
constexpr int kReplaceQuestion = 102;

struct HitFiles {
  HitOutput output = kNoHitOutput;
  std::unique_ptr<SafeFile> output_file;  // takes its name's place when it is closed

  bool collecting = false;  // the buffer file of many features
  std::string collected_path;
  std::unique_ptr<SafeFile> collected;  // null: a file for each feature
};
HitFiles hit_files;

int too_many_hits() { return learning() ? as_warning(kErrTooManyHits) : kErrTooManyHits; }

int confirm_replacing(std::string_view name, const std::string& path, int question) {
  if (question == 0 || !file_exists(path)) return kOk;
  return the_operator().DoFileConfirm(question, "", name);
}

int append_to_scan(SetPoint& hit, int32_t code, bool first) {
  const int answer = the_scan_recorder().AppendScanPoint(hit, code, first);
  return answer == 1 ? kErrNoScanOpen : answer == 2 ? kOk : answer;
}

// The old file stays until the new one is closed.
int start_hit_file(const std::string& path, std::unique_ptr<SafeFile>& started) {
  auto file = std::make_unique<SafeFile>();
  if (const int bad = file->open(path)) return bad;
  FileHead head;
  f_SetFileHead(kSetPointFile, head);
  if (file->write(&head, sizeof head) != 0) return kErrWriteHead;
  started = std::move(file);
  return kOk;
}

// A program that recalls the file while it collects into it means the hits so far.
int show_collected_hits(std::string_view name) {
  std::string path, bytes;
  if (!hit_files.collected || f_MakeName(name, kSetPointFile, path) != kOk ||
      path != hit_files.collected_path)
    return kOk;
  SafeFile& file = *hit_files.collected;
  int result = file.commit();
  if (result == kOk) result = read_file(path, bytes);
  if (result == kOk) result = file.open(path);
  return result == kOk ? file.write(bytes) : result;
}

int hits_in_buffer() { return std::clamp(PointsRequested, 0, kMaxHits); }

// Saved hits from `first` (counted from 1) on.
class HitReader {
 public:
  ~HitReader() {
    if (file_) TKfclose(kOwner, file_);
  }
  // count: how many are wanted, below 1 all; afterwards how many there are to read.
  int open(std::string_view name, int first, int& count) {
    if (const int bad = refuse_unmeasured(Measurement::kStoredHits, name)) return bad;
    if (const int bad = show_collected_hits(name)) return bad;
    FileHead head;
    int kind = kSetPointFile;
    int result = f_ReadOpen(name, kind, head);
    if (result != kOk) result = f_ReadOpen(name, kind = kOlderSetPointFile, head);
    if (result != kOk) return result;
    // What is done with a hit may read other files, so this one is kept apart.
    f_ReadClose();
    std::string path;
    if (const int bad = f_MakeName(name, kind, path)) return bad;

    const int64_t held = (file_size(path) - static_cast<int64_t>(sizeof head)) / kHitSize;
    if (count <= 0) count = static_cast<int>(std::max<int64_t>(held - first + 1, 0));
    if (first < 1 || count < 1) return kErrTextForNumber;
    if (int64_t{first} + count - 1 > held) return kErrBeyondLastHit;
    file_ = TKfopen(kOwner, path.c_str(), "r");
    if (!file_) return kErrFileMissing;
    const int64_t start = static_cast<int64_t>(sizeof head) + kHitSize * (first - 1);
    return fseeko(file_, start, SEEK_SET) == 0 ? kOk : kErrSeek;
  }
  int next(SetPoint& hit) { return std::fread(&hit, sizeof hit, 1, file_) == 1 ? kOk : kErrRead; }

 private:
  static constexpr int64_t kHitSize = sizeof(SetPoint);
  FILE* file_ = nullptr;
};

int recall_hit(SetPoint& hit, bool first) {
  if (hit_files.output == kScanOutput) return append_to_scan(hit, op::kScanPoint, first);
  if (const int bad = WriteNSetPoint(1)) return bad;
  if (const int bad = PutPoint(hit)) return bad;
  ++PointsRequested;
  return kOk;
}

}  // namespace

HitOutput SetPType() { return hit_files.output; }

int OpenSetPoint(std::string_view name, int question, int kind) {
  std::string path;
  if (const int bad = f_MakeName(name, kind, path)) return bad;
  if (hit_files.collecting && hit_files.collected_path == path) return kErrFileCollectsHits;
  if (const int bad = confirm_replacing(name, path, question)) return bad;
  DropSetPoint();
  if (kind == kScanFile) {
    hit_files.output = kScanOutput;
    return kOk;
  }
  if (const int bad = start_hit_file(path, hit_files.output_file)) return bad;
  hit_files.output = kHitFileOutput;
  return kOk;
}

int CloseSetPoint() {
  const auto file = std::move(hit_files.output_file);
  DropSetPoint();
  return file ? file->commit() : kOk;
}

void DropSetPoint() {
  hit_files.output_file.reset();
  hit_files.output = kNoHitOutput;
  PointsInFile = 0;
}

int Flush1SetPoint(const SetPoint& hit) {
  --PointsRequested;
  if (hit_files.output == kHitFileOutput) {
    if (hit_files.output_file->write(&hit, sizeof hit) != 0) return kErrWrite;
    ++PointsInFile;
  } else if (hit_files.output == kScanOutput) {
    SetPoint adjusted = hit;
    if (const int bad = the_measuring().AdjustMDP(adjusted)) return bad;
    return append_to_scan(adjusted, op::kMeasure, false);
  }
  return kOk;
}

int FlushNSetPoint(int& taken, int count) {
  if (hit_files.output == kNoHitOutput) return PointsRequested > kMaxHits ? too_many_hits() : kOk;
  if (taken < count) return 0;
  int moved = 0;
  SetPoint hit;
  while (moved < count && GetPoint(hit) >= 0) {
    if (const int bad = Flush1SetPoint(hit)) return bad;
    --taken;
    ++moved;
  }
  return moved;
}

int WriteNSetPoint(int further_hits) {
  if (hit_files.output == kNoHitOutput) {
    if (int64_t{PointsRequested} + further_hits <= kMaxHits) return kOk;
    (void)the_measuring().StartErrorRecovery(0);
    return too_many_hits();
  }
  SetPoint hit;
  while (GetPoint(hit) >= 0) {
    const int bad = Flush1SetPoint(hit);
    if (bad == kOk) continue;
    if (hit_files.output == kHitFileOutput) DropSetPoint();
    return bad;
  }
  return kOk;
}

int WriteSetPoint(std::string_view name, int question) {
  if (PointsRequested <= 0) return kErrNoHits;
  if (const int bad = OpenSetPoint(name, question, kSetPointFile)) return bad;
  const std::size_t size = sizeof(SetPoint) * static_cast<std::size_t>(hits_in_buffer());
  const int written = hit_files.output_file->write(GetPointAddr(), size);
  const int closed = CloseSetPoint();
  if (written != kOk || closed != kOk) return kErrWrite;
  note_measured(Measurement::kStoredHits, name);
  return kOk;
}

int ReadSetPoint(std::string_view name, int first, int count, bool datum) {
  HitReader reader;
  if (const int bad = reader.open(name, first, count)) return bad;
  if (const int bad = WriteNSetPoint(count)) return bad;

  const bool learned_scan = hit_files.output == kScanOutput && learning();
  if (learned_scan)
    if (const int bad = the_scan_recorder().ScanBufferCommand(true)) return bad;
  int result = kOk;
  for (int i = 0; i < count && result == kOk; ++i) {
    SetPoint hit;
    result = reader.next(hit);
    if (cv()->tip.data.rbyteoffset == -1) hit.tip_address = -1;
    if (result == kOk && datum && i == 0) result = the_measuring().RecallForMDP(hit, name);
    if (result == kOk) result = recall_hit(hit, i == 0);
  }
  if (learned_scan) {
    const int closed = the_scan_recorder().ScanBufferCommand(false);
    if (result == kOk) result = closed;
  }
  return result;
}

int ArrayFromSetPoint(std::string_view name, int first, int count, Co& creator, int first_index,
                      bool line, bool compensate) {
  HitReader reader;
  if (const int bad = reader.open(name, first, count)) return bad;
  std::string base = creator.Label.str();
  const int bad_name = base.empty() ? kErrLabelMissing : fix_feature_name(base);
  if (bad_name != kOk) {
    creator.LabelStatus = static_cast<int16_t>(bad_name);
    return bad_name;
  }

  FeatureRec last;
  int index = first_index;
  if (index == 0) {
    const bool continued = FindFeature(base, last) == kOk && in_memory_only(last.id);
    index = continued ? static_cast<int>(std::clamp(last.scn[0], 0.0, 1e9)) + 1 : 1;
  }
  FeatureRec point;
  BuildFeature(base, point);
  InitMiscFeatureInfo(creator, point, base);
  point.id = line ? kLine : kPoint;
  for (int i = 0; i < count; ++i, ++index) {
    SetPoint hit;
    if (const int bad = reader.next(hit)) return bad;
    if (compensate && !line)
      if (const int bad = the_measuring().CompensateHit(hit)) return bad;
    std::copy_n(hit.xyz, 3, point.xyz);
    std::copy_n(hit.ijk, 3, point.ijk);
    the_measuring().SetProbeCompInfo(point, hit, compensate);
    const std::string indexed = base + "[" + std::to_string(index) + "]";
    if (indexed.size() > point.name.capacity()) return kErrTooLong;
    point.name = indexed;
    if (const int bad = UpdateFeatureFile(point)) return bad;
  }

  BuildFeature(base, last);
  InitMiscFeatureInfo(creator, last);
  last.id = kNumericVariable;
  last.scn[0] = index - 1;
  return UpdateFeatureFile(last);
}

int BufferPoints(std::string_view, int, int) { return 1; }

int StartMultBuffer(std::string_view name) {
  if (const int bad = CloseMultBuffer()) return bad;
  if (!name.empty()) {
    std::string path;
    if (const int bad = f_MakeName(name, kSetPointFile, path)) return bad;
    const int question = learning() ? kReplaceQuestion : 0;
    if (const int bad = confirm_replacing(name, path, question)) return bad;
    if (const int bad = start_hit_file(path, hit_files.collected)) return bad;
    hit_files.collected_path = path;
  }
  hit_files.collecting = true;
  return kOk;
}

int DoMultBuffer() {
  if (!hit_files.collecting) return kOk;
  if (!hit_files.collected) {
    const int result = WriteSetPoint(CurFeat.name, 0);
    return result == kErrNoHits ? kOk : result;
  }
  SafeFile& file = *hit_files.collected;
  const std::size_t size = sizeof(SetPoint) * static_cast<std::size_t>(hits_in_buffer());
  if (file.write(GetPointAddr(), size) == kOk && std::fflush(file.stream()) == 0) return kOk;
  (void)CloseMultBuffer();
  return kErrWrite;
}

int CloseMultBuffer() {
  const auto file = std::move(hit_files.collected);
  hit_files.collecting = false;
  hit_files.collected_path.clear();
  return file ? file->commit() : kOk;
}

bool mult_buffer_active() { return hit_files.collecting; }

void reset_set_points() {
  (void)CloseSetPoint();
  (void)CloseMultBuffer();
  PointsRequested = 0;
}

}  // namespace qt7
