// The names that a drawing's entities get: the usual beginning of their kind, and a running number.
#pragma once
#include <map>
#include <string>

namespace qt7::dxf {

inline constexpr int kArcLabel = -1;  // the other kinds are the codes of their options

class Labels {
 public:
  std::string next(int kind);
  int count(int kind) { return rows_[kind].count; }

 private:
  struct Row {
    std::string prefix;
    int count = 0;
  };
  std::map<int, Row> rows_;
};

}  // namespace qt7::dxf
