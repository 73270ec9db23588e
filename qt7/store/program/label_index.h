// Where the labels of a program stand, read once and kept until the label section changes.
#pragma once
#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

namespace qt7 {

struct LabelPlace {
  int64_t record;   // offset in the label section
  int64_t command;  // position of the labelled command
};

struct LabelIndex {
  std::unordered_map<std::string, std::vector<LabelPlace>> places;  // in the order of the file
};

}  // namespace qt7
