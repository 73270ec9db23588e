#include "qt7/store/program/command_records.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr int kFixedPart = offsetof(Co, ar);
constexpr int kSlotSize = sizeof(CoArg);

int read_error = kOk;

bool valid_length(int32_t length) {
  return length >= kFixedPart && length <= static_cast<int32_t>(sizeof(Co)) &&
         (length - kFixedPart) % kSlotSize == 0;
}

template <std::size_t N>
void end_text(FixedText<N>& text) {  // a damaged file's text may have no end
  if (text.data()[N - 1] != '\0') text = text.view();
}

bool has_text(int32_t code) {
  return code == op::kComment || code == op::kKeptLine || code == op::kNumberAssignment ||
         code == op::kTextAssignment;
}

// Stands in the place of the handler, which means something only in memory: as an odd number, which
// no handler's address was. Line numbers are counted on in place.
uint32_t seal_of(const char* record, int32_t length) {
  uint32_t sum = length;
  for (int32_t at = 0; at < length; at += sizeof sum) {
    if (at == offsetof(Co, Lineno) || at == offsetof(Co, ComFunc)) continue;
    sum = (sum ^ value_at<uint32_t>(record + at)) * 0x9E3779B1u;
    sum ^= sum >> 15;
  }
  return sum | 1;
}

// After a power cut the rest of a record may be zeros. Older programs have no seals; a record that
// had one loses it only together with everything behind it.
bool is_whole(const char* record, int32_t length) {
  constexpr int32_t kLowestCode = 1000;
  const auto seal = value_at<uint32_t>(record + offsetof(Co, ComFunc));
  if (seal & 1) return seal == seal_of(record, length);
  const auto code = value_at<int32_t>(record + offsetof(Co, comm_opt_num));
  if (code < kLowestCode) return false;
  return (length == kFixedPart && !has_text(code)) ||
         std::any_of(record + offsetof(Co, num_args_req), record + length,
                     [](char byte) { return byte != 0; });
}

enum class Found { kRecord, kDeletedRecord, kEnd, kDamage };

// Reads a record and gives the position behind it. Only a live one changes co.
Found read_record(const FileData& program, int64_t position, Co& co, int64_t& next) {
  char bytes[sizeof(int32_t) + sizeof(Co)];
  const int64_t got = read_section(program, kCommandSection, position, bytes, sizeof bytes);
  if (got == 0) return Found::kEnd;
  int32_t length = 0;
  if (got < static_cast<int64_t>(sizeof length)) return Found::kDamage;
  std::memcpy(&length, bytes, sizeof length);
  if (!valid_length(length) || got < static_cast<int64_t>(sizeof length) + length)
    return Found::kDamage;

  const char* record = bytes + sizeof length;
  if (!is_whole(record, length)) return Found::kDamage;
  next = position + static_cast<int64_t>(sizeof length) + length;
  if (value_at<int32_t>(record + offsetof(Co, comm_opt_num)) == op::kDeleted)
    return Found::kDeletedRecord;
  std::memcpy(static_cast<void*>(&co), record, length);
  std::memset(reinterpret_cast<char*>(&co) + length, 0, sizeof co - length);
  const int slots = (length - kFixedPart) / kSlotSize;
  co.num_args_req = std::clamp(co.num_args_req, 0, slots);
  co.num_args_act = std::clamp(co.num_args_act, 0, kMaxArguments);
  co.CommOffset = position;
  co.ComFunc = 0;
  end_text(co.Label);
  end_text(co.Command);
  end_text(co.Option);
  for (int i = 0; i < slots; ++i) end_text(co.ar[i].arg);
  return Found::kRecord;
}

int put_record(const Co& co, int32_t length, int64_t position) {
  char bytes[sizeof(int32_t) + sizeof(Co)];
  std::memcpy(bytes, &length, sizeof length);
  std::memcpy(bytes + sizeof length, &co, length);
  const int32_t slots = std::clamp(co.num_args_req, 0, (length - kFixedPart) / kSlotSize);
  std::memcpy(bytes + sizeof length + offsetof(Co, num_args_req), &slots, sizeof slots);
  const uint32_t seal = seal_of(bytes + sizeof length, length);
  std::memcpy(bytes + sizeof length + offsetof(Co, ComFunc), &seal, sizeof seal);
  FileData& program = current_program();
  if (!write_section(program, kCommandSection, position, bytes, sizeof length + length))
    return kErrCommandFile;
  program.position[kCommandSection] = position + static_cast<int64_t>(sizeof length) + length;
  return kOk;
}

}  // namespace

int WriteCoRTL(const Co& co) {
  const FileData& program = current_program();
  if (in_library(program)) return kErrInLibrary;
  const int slots = std::clamp(co.num_args_req, 0, kMaxArguments);
  return put_record(co, kFixedPart + slots * kSlotSize, program.position[kCommandSection]);
}

int AppendCoRTL(Co& co) {
  if (const int bad = GetPosRTL(kCommandSection, true, co.CommOffset)) return bad;
  return WriteCoRTL(co);
}

int ModifyCoRTL(const Co& co) {
  const FileData& program = current_program();
  if (in_library(program)) return kErrInLibrary;
  // The stored length stays, or the records behind this one would be lost.
  int32_t length = 0;
  if (read_section(program, kCommandSection, co.CommOffset, &length, sizeof length) !=
          sizeof length ||
      !valid_length(length))
    return kErrRead;
  return put_record(co, length, co.CommOffset);
}

int ModifyCoPosRTL(const Co& co) {
  int64_t position = 0;
  if (const int bad = GetPosRTL(kCommandSection, false, position)) return bad;
  const int result = ModifyCoRTL(co);
  const int back = SetPosRTL(kCommandSection, position);
  return result != kOk ? result : back;
}

bool ReadCoRTL(Co& co) {
  FileData& program = current_program();
  read_error = kOk;
  int64_t& position = program.position[kCommandSection];
  Found found;
  do found = read_record(program, position, co, position);
  while (found == Found::kDeletedRecord);
  if (found == Found::kDamage) read_error = kErrRead;
  return found == Found::kRecord;
}

int ReadErrorRTL() { return read_error; }

int ReadCoPosRTL(Co& co, int64_t position, bool go_back) {
  int64_t old_position = 0;
  if (const int bad = GetPosRTL(kCommandSection, false, old_position)) return bad;
  if (const int bad = SetPosRTL(kCommandSection, position)) return bad;
  const int result = ReadCoRTL(co) ? kOk : kErrNoRecordThere;
  if (!go_back) return result;
  const int back = SetPosRTL(kCommandSection, old_position);
  return result != kOk ? result : back;
}

KeptPlace::KeptPlace()
    : lines_(TotalLines(false)), known_(GetPosRTL(kCommandSection, false, position_) == kOk) {}
KeptPlace::~KeptPlace() {
  if (known_) (void)SetPosRTL(kCommandSection, position_);
  ResetTotalLines(lines_);
}

int RewindCoRTL(int64_t& old_position) {
  if (const int bad = GetPosRTL(kCommandSection, false, old_position)) return bad;
  return SetPosRTL(kCommandSection, 0);
}

int SetCoToLineNoRTL(int line, Co& co) {
  int64_t old_position = 0;
  if (const int bad = RewindCoRTL(old_position)) return bad;
  while (ReadCoRTL(co))
    if (co.Lineno >= line) return kOk;
  const int result = read_error != kOk ? read_error : kErrNoSuchLine;
  const int back = SetPosRTL(kCommandSection, old_position);
  return back != kOk ? back : result;
}

int SkipCoRTL(Co& co, int count) {
  if (const int bad = SetPosRTL(kCommandSection, co.CommOffset)) return bad;
  read_error = kOk;
  while (count-- > 0 && ReadCoRTL(co)) {
  }
  if (read_error != kOk) return read_error;
  return GetPosRTL(kCommandSection, false, co.CommOffset);
}

int FindNextCoRTL(Co& co, int32_t code) {
  if (const int bad = SetPosRTL(kCommandSection, co.CommOffset)) return bad;
  read_error = kOk;
  while (co.comm_opt_num != code && ReadCoRTL(co)) {
  }
  if (read_error != kOk) return read_error;
  return SetPosRTL(kCommandSection, co.CommOffset);
}

int TruncCoRTL(int64_t& position) {
  FileData& program = current_program();
  if (in_library(program)) return kErrInLibrary;
  if (const int bad = SetPosRTL(kCommandSection, position)) return bad;
  const int64_t length = program.start[kCommandSection] + position;
  if (length > program.file[kCommandSection]->size()) return kErrRead;
  if (!program.file[kCommandSection]->truncate(length)) return kErrCommandFile;
  // Other commands take the place, and jumps would lead into the middle of one.
  if (const int bad = forget_labels_from(position)) return bad;
  return GetPosRTL(kCommandSection, true, position);
}

int AdjustLineNumbersRTL() {
  int64_t old_position = 0;
  if (const int bad = RewindCoRTL(old_position)) return bad;
  int result = kOk;
  Co co;
  for (int line = 1; result == kOk && ReadCoRTL(co); ++line) {
    if (co.Lineno == line) continue;
    co.Lineno = line;
    result = ModifyCoPosRTL(co);
  }
  if (result == kOk) result = read_error;
  const int back = SetPosRTL(kCommandSection, old_position);
  return result != kOk ? result : back;
}

int count_lines() {
  int64_t position = 0;
  if (const int bad = RewindCoRTL(position)) return bad;
  int lines = 0;
  for (Co co; ReadCoRTL(co);) lines = co.Lineno;
  ResetTotalLines(lines);
  return read_error != kOk ? read_error : SeekEndAllRTL();
}

}  // namespace qt7
