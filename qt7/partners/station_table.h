// The table of the stations that measure one part together.
#pragma once
#include <string_view>
#include <vector>

namespace qt7 {

struct StationTable {
  std::vector<int> NodeList;  // in the order of the file
  int MergeNodeLocal = 1, MergeNodeRemote = 1;
};

// Lines that name no usable station, or one for the second time, are passed over.
StationTable parse_station_table(std::string_view text);

}  // namespace qt7
