#include "qt7/store/program/half_built.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/raw_records.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

// The mark is a head without a time. After a power cut zeros may follow it, too.
bool is_marked(const std::shared_ptr<ProgramFile>& file) {
  char head[kFirstCommand];
  return file && file->read(0, head, sizeof head) == sizeof head &&
         value_at<int32_t>(head + offsetof(FileHeadRTL, time)) == 0 &&
         value_at<int64_t>(head + sizeof(FileHeadRTL) + offsetof(LookUp, start)) != 0;
}

}  // namespace

int mark_half_built(bool half_built) {
  FileData& program = current_program();
  const auto& file = program.file[kCommandSection];
  if (!file) return kErrOpen;
  const int32_t time = half_built ? 0 : program.head.time;
  return file->write(offsetof(FileHeadRTL, time), &time, sizeof time) ? 0 : kErrWriteHead;
}

bool is_half_built() {
  return CanWeEditRTL() && is_marked(current_program().file[kCommandSection]);
}

bool is_half_built(const std::string& command_file) {
  return is_marked(ProgramFile::open(command_file, "r"));
}

}  // namespace qt7
