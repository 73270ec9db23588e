// The tip files of several stations become one.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

// A file that came from outside has a head of its kind's version, and one or more whole records.
[[nodiscard]] int check_record_file(std::string_view bytes, int kind);

// Of tips with one name the newest stays, at equal dates the first.
class TipMerge {
 public:
  void add(std::string_view tip_file, int station);
  // The tips alone, without a file's head.
  std::string records() const;

  // "TIP1 of station 2": tips that are newer than others of their name.
  std::vector<std::string> newer() const;
  // Two of one name that were both qualified since the last merge, at different stations: neither
  // machine can do without its own. Empty: there are none.
  const std::string& rivals() const { return rivals_; }

 private:
  struct Tip {
    TipRecord record;
    int station;
    bool has_replaced = false;
  };
  void take(const Tip& tip);

  std::vector<Tip> tips_;
  std::string rivals_;
};

}  // namespace qt7
