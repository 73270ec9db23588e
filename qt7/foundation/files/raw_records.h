// Values and records taken from the bytes of a file.
#pragma once
#include <cstring>
#include <string_view>
#include <vector>

namespace qt7 {

// A value in a fixed place of a record, whatever its alignment.
template <typename Value>
Value value_at(const void* place) {
  Value value;
  std::memcpy(&value, place, sizeof value);
  return value;
}

// The records of a file that is nothing but records; an incomplete last one is dropped.
template <typename Record>
std::vector<Record> whole_records(std::string_view bytes) {
  std::vector<Record> records(bytes.size() / sizeof(Record));
  if (!records.empty())
    std::memcpy(static_cast<void*>(records.data()), bytes.data(), records.size() * sizeof(Record));
  return records;
}

}  // namespace qt7
