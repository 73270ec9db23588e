#include "qt7/partners/station_table.h"

#include <algorithm>
#include <cctype>
#include <sstream>
#include <string>

namespace qt7 {

StationTable parse_station_table(std::string_view text) {
  constexpr int kLastStation = 9;
  StationTable table;
  std::istringstream lines{std::string(text)};
  for (std::string line; std::getline(lines, line);) {
    int station = 0;
    std::string unused, role;
    if (!(std::istringstream(line) >> station >> unused >> unused >> role)) continue;
    if (station < 1 || station > kLastStation || std::ranges::count(table.NodeList, station))
      continue;
    table.NodeList.push_back(station);
    const int letter = std::toupper(static_cast<unsigned char>(role[0]));
    if (letter == 'M') table.MergeNodeLocal = station;
    if (letter == 'R') table.MergeNodeRemote = station;
  }
  return table;
}

}  // namespace qt7
