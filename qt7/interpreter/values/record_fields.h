// Values that records of special kinds keep at fixed places of a feature record.
#pragma once
#include <cstring>

#include "qt7/store/records.h"

namespace qt7 {

template <typename T>
T field_at(const FeatureRec& feature, std::size_t offset) {
  T value;
  std::memcpy(&value, reinterpret_cast<const char*>(&feature) + offset, sizeof value);
  return value;
}

template <typename T>
void set_field_at(FeatureRec& feature, std::size_t offset, T value) {
  std::memcpy(reinterpret_cast<char*>(&feature) + offset, &value, sizeof value);
}

}  // namespace qt7
