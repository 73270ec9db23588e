#include "qt7/partners/statistics_file.h"

#include <algorithm>
#include <cstdio>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/paths.h"
#include "qt7/interpreter/devices/file_table.h"

namespace qt7 {
namespace {

int16_t SState = 0;
FILE* file = nullptr;  // while it is written
std::string SName;

struct Value {
  int64_t number;
  long place;
  std::string name;
  bool comes_again = false;
};
std::vector<Value> values;  // of the file
int64_t last_value = 0;

int write_bytes(const void* bytes, std::size_t size) {
  if (std::fwrite(bytes, size, 1, file) == 1) return kOk;
  drop_statistics_file();
  return kErrWrite;
}

}  // namespace

int OpenSFile(const NewPartData& part) {
  drop_statistics_file();
  do {
    if (const int error = f_MakeName(MakePfileString('S'), kExchangeFile, SName)) return error;
  } while (file_exists(SName));
  file = std::fopen(real_path(SName).c_str(), "wxe");
  if (!file) return error_about(kErrCreate, SName);
  SState = 1;
  FileHead head;
  f_SetFileHead(kExchangeFile, head);
  if (const int error = write_bytes(&head, sizeof head)) return error;
  return write_statistics(&part);
}

void enable_without_writing() {
  drop_statistics_file();
  SState = 1;
}

int SFileEnabled() { return SState ? kOk : kErrStatisticsNotOpen; }
const int16_t* SStatePtr() { return &SState; }

int write_statistics(const void* record) {
  return file ? write_bytes(record, kSDataSize) : SFileEnabled();
}

int write_value(const AxisData& value) {
  if (!file) return SFileEnabled();
  const std::string name = value.feature.str() + '.' + value.axis;
  const auto former =
      std::ranges::find_if(values, [&](const Value& v) { return v.comes_again && v.name == name; });
  ++last_value;
  if (former == values.end()) {
    values.push_back({last_value, std::ftell(file), name});
    return write_statistics(&value);
  }
  *former = {last_value, former->place, name};
  if (std::fseek(file, former->place, SEEK_SET)) return drop_statistics_file(), kErrWrite;
  if (const int error = write_statistics(&value)) return error;
  return std::fseek(file, 0, SEEK_END) ? drop_statistics_file(), kErrWrite : kOk;
}

bool lacks_values() { return file && values.empty(); }
int64_t values_written() { return last_value; }
void values_come_again(int64_t since) {
  for (Value& value : values) value.comes_again |= value.number > since;
}

int CloseSFile(bool remove, std::string& written) {
  written.clear();
  SState = 0;
  values.clear();
  if (!file) return kOk;
  const bool whole = std::fclose(std::exchange(file, nullptr)) == 0;
  if (whole && !remove) return written = SName, kOk;
  const int removed = remove_file(SName);
  return remove ? removed : kErrWrite;
}

void drop_statistics_file() {
  std::string none;
  (void)CloseSFile(true, none);  // a file that stays does no harm: nobody is told of it
}

}  // namespace qt7
